#include "export/sources/older_choice.h"

#include "export/sources/exported_sound_source.h"
#include "export/sources/video_choice.h"
#include "export/sources/video_source.h"
#include "host/drawing.h"
#include "host/media.h"

namespace exporting {
namespace {

bool IsMasked(Movie movie, Track track) {
  using OwnedRegion = Owned<RegionHandle, HostRegionRelease>;
  return OwnedRegion(HostMovieQuery100(movie)) || OwnedRegion(HostTrackQuery102(track)) ||
         Owned<PixMapHandle, HostTrackDo14a>(HostTrackQuery115(track));
}

bool HasOnlyKeyFrames(Track track) {
  const Media media = HostTrackMedia(track);
  return HostMediaGetSyncSampleCount(media) == HostMediaGetSampleCount(media);
}

}  // namespace

Status OpenOlderSource(FourCC kind, Selection selection, bool framesAreScaled,
                       SettingsQuery settings, OwnedSource& source) {
  const Movie movie = selection.movie;
  Tracks others = EnabledTracksWith(movie, kind == 'soun' ? 'ears' : 'eyes');
  std::erase_if(others, [](Track track) { return HostTrackGetDuration(track) == 0; });
  if (!selection.track) {
    if (others.empty()) return kNoTrack;
    const Track first = others.front();
    if (others.size() == 1 && !IsMasked(movie, first) &&
        (kind == 'soun' || (HasOnlyKeyFrames(first) && IsUpright(movie, first, framesAreScaled))))
      selection.track = first;
  }
  if (kind == 'soun')
    return OpenExportedSoundSource(selection, MovieSource::kOlder, std::move(settings), source);

  const Track track = selection.track;
  std::erase_if(others, [&](Track other) { return !track || other == track; });
  const bool copies = track && MediaTypeOf(track) == 'vide' && HasOnlyKeyFrames(track);
  source = copies ? NewSampleSource() : NewRenderingSource('BGRA');
  return source->Open(selection, std::move(settings), others, MovieSource::kOlder);
}

}  // namespace exporting
