/*
 * Adds a track to a movie in two steps: Create leaves its new media open for samples, and Place
 * closes it and inserts its whole length at the track's start.
 */
#include "export/track_writer.h"

#include "host/media.h"
#include "host/tracks.h"

namespace exporting {

Status NewTrack::Create(Movie movie, FourCC kind, i32 timeScale, Fixed width, Fixed height) {
  track = HostMovieAddTrack(movie, width, height, kind == 'soun' ? kFullVolume : 0);
  if (const Status status = HostMovieError()) return status;
  media = HostTrackCreateMedia(track, kind, timeScale, nullptr, 0);
  if (const Status status = HostMovieError()) return status;
  return HostMediaEditsOpen(media);
}

Status NewTrack::Place() const {
  if (const Status status = HostMediaEditsClose(media)) return status;
  const i64 duration = HostMediaGetDuration64(media);
  // Media without any duration is left out, which counts as success.
  return duration == 0 ? kSuccess : HostTrackInsertMedia(track, 0, 0, duration, kNormalRate);
}

}  // namespace exporting
