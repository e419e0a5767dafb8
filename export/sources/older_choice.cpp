/*
 * Picks a source for one kind of media and opens it: exported sound, the stored samples of one
 * video track, or drawn BGRA pictures. A client that named no track gets the only suitable one
 * chosen for it, otherwise the whole movie is read.
 */
#include "export/sources/older_choice.h"

#include "export/sources/exported_sound_source.h"
#include "export/sources/video_choice.h"
#include "export/sources/video_source.h"
#include "host/media.h"

namespace exporting {
namespace {

// The counts agree when every sample is a sync sample, so none needs an earlier one to be decoded.
bool HasOnlyKeyFrames(Track track) {
  const Media media = HostTrackMedia(track);
  return HostMediaGetSyncSampleCount(media) == HostMediaGetSampleCount(media);
}

}  // namespace

Status OpenOlderSource(FourCC kind, Selection selection, bool framesAreScaled,
                       SettingsQuery settings, OwnedSource& source) {
  const Movie movie = selection.movie;
  const auto canBeCopied = [&](Track track) {
    return MediaTypeOf(track) == 'vide' && HasOnlyKeyFrames(track) &&
           ShowsWholeSamples(movie, track, framesAreScaled);
  };
  Tracks others = kind == 'soun' ? EnabledTracksWith(movie, 'ears') : SeenTracks(movie);
  std::erase_if(others, [](Track track) { return HostTrackGetDuration(track) == 0; });
  if (!selection.track) {
    if (others.empty()) return kNoTrack;
    if (others.size() == 1 && (kind == 'soun' || canBeCopied(others.front())))
      selection.track = others.front();
  }
  if (kind == 'soun')
    return OpenExportedSoundSource(selection, MovieSource::kOlder, std::move(settings), source);

  const Track track = selection.track;
  // What stays in the list is hidden while the chosen track is read. Without a chosen track the
  // list is emptied, and nothing is hidden.
  std::erase_if(others, [&](Track other) { return !track || other == track; });
  source = track && canBeCopied(track) ? NewSampleSource() : NewRenderingSource('BGRA');
  return source->Open(selection, std::move(settings), others, MovieSource::kOlder);
}

}  // namespace exporting
