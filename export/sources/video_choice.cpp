/*
 * Decides whether a movie's pictures can be exported by copying one track's samples or have to be
 * drawn. Copying needs a track whose samples suffice and that is shown upright and without a mask.
 * OpenVideoSource first tries the selected track, then the one that suffices for the whole movie,
 * and otherwise falls back to rendering. Either source is opened with the same list of tracks to
 * hide.
 */
#include "export/sources/video_choice.h"

#include <algorithm>
#include <new>

#include "export/sources/video_source.h"
#include "host/arithmetic.h"
#include "host/drawing.h"
#include "host/image_records.h"
#include "host/media.h"

namespace exporting {
namespace {

bool SamplesSuffice(Track track) {
  Bool8 suffice = 0;
  HostMediaGetProperty(HostTrackMedia(track), 'trak', 'suff', sizeof suffice, &suffice, nullptr);
  return suffice;
}

// The one video track whose samples are all that the movie shows, if there is such a one.
Track SufficientTrack(Movie movie) {
  Bool8 suffices = 0;
  HostMovieObjectGetProperty(movie, 'moov', 'vsuf', sizeof suffices, &suffices, nullptr);
  const Tracks tracks = EnabledTracksOfType(movie, 'vide');
  return suffices && !tracks.empty() ? tracks.front() : nullptr;
}

Tracks TracksToHide(const Selection& selection, const VideoChoice& choice) {
  const Tracks chapters = choice.chapterPictures == VideoChoice::ChapterPictures::kHidden
                              ? ChapterTracks(selection.movie, 'vide')
                              : Tracks();
  Tracks tracks = EnabledTracksWith(selection.movie, 'eyes');
  // What is erased here stays visible. With a selection everything else is hidden; without one,
  // only the hidden types and the chapters are, which by default is nothing.
  std::erase_if(tracks, [&](Track track) {
    if (selection.track) return track == selection.track;
    return !std::ranges::count(choice.hiddenTypes, MediaTypeOf(track)) &&
           !std::ranges::count(chapters, track);
  });
  return tracks;
}

bool IsUpright(Movie movie, Track track, bool mayBeScaled) {
  Matrix ofMovie{}, whole{};
  HostMovieMatrix(movie, &ofMovie);
  HostTrackMatrix(track, &whole);
  // The movie's matrix counts as well: a track that is upright in itself is still turned if the
  // movie is.
  HostMatrixConcat(&ofMovie, &whole);
  const i16 kind = HostMatrixGetKind(&whole);
  if (kind <= BandDecompressRequest::kMoved) return true;
  // A negative scale is of the same kind but mirrors the picture, so both factors must be
  // positive.
  return mayBeScaled && kind <= BandDecompressRequest::kScaledAndMoved && whole.m[0][0] > 0 &&
         whole.m[1][1] > 0;
}

// Whether the track is as large as its samples are stored. Throws std::bad_alloc.
bool HasStoredSize(Track track) {
  Fixed width = 0, height = 0;
  HostTrackGetDimensions(track, &width, &height);
  return AreDescribedAs(track, [&](ImageDescHandle description) {
    const ImageFormatDesc& format = DescriptionOf(description);
    // Fixed has 16 bits of fraction: 640 pixels are 640 << 16, and a track 640.5 wide does not
    // match.
    return width == format.width << 16 && height == format.height << 16;
  });
}

bool IsMasked(Movie movie, Track track) {
  using OwnedRegion = Owned<RegionHandle, HostRegionRelease>;
  const auto isThere = [](const auto& mask) {
    // Null means either that there is no mask or that memory ran out, and only the error tells
    // which.
    if (!mask && HostMovieError() == kOutOfMemory) throw std::bad_alloc();
    return static_cast<bool>(mask);
  };
  return isThere(OwnedRegion(HostMovieGetClip(movie))) ||
         isThere(OwnedRegion(HostTrackGetClip(track))) ||
         isThere(Owned<PixMapHandle, HostMatteRelease>(HostTrackGetMatte(track)));
}

}  // namespace

bool ShowsWholeSamples(Movie movie, Track track, bool mayBeScaled) {
  return IsUpright(movie, track, mayBeScaled) && !IsMasked(movie, track);
}

Status OpenVideoSource(Selection selection, const VideoChoice& choice, SettingsQuery settings,
                       OwnedSource& source) {
  const Movie movie = selection.movie;
  const auto showsWholeSamples = [&](Track track) {
    return ShowsWholeSamples(movie, track, choice.framesAreScaled);
  };
  const auto canBeCopied = [&](Track track) {
    return SamplesSuffice(track) && showsWholeSamples(track);
  };

  if (!selection.track && choice.chapterPictures == VideoChoice::ChapterPictures::kAlone) {
    const Tracks chapters = ChapterTracks(movie, 'vide');
    if (chapters.empty() || !canBeCopied(chapters.front())) return kNoTrack;
    selection.track = chapters.front();
  }

  const Tracks hidden = TracksToHide(selection, choice);
  // For a selected track, alwaysRender does not rule out copying. It only demands that the track
  // has its stored size, and not even that if the exporter scales the frames.
  const bool storedSizeSuffices = choice.framesAreScaled || !choice.alwaysRender;
  bool copies = selection.track && canBeCopied(selection.track) &&
                (storedSizeSuffices || HasStoredSize(selection.track));
  if (!copies) {
    // Has to stand before the two questions below, which are asked while it exists. It is gone
    // again before Open, which is given the hidden tracks itself.
    const TracksOnShow onShow(hidden, selection.track);
    if (!IsSeen(movie, selection.track)) return kNoTrack;
    const Track only = choice.alwaysRender ? nullptr : SufficientTrack(movie);
    copies = only && showsWholeSamples(only);
    if (copies) selection.track = only;
  }
  source = copies ? NewSampleSource() : NewRenderingSource();
  return source->Open(selection, std::move(settings), hidden);
}

}  // namespace exporting
