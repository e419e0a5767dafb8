/*
 * Works out how loud a track is on the left and on the right from one volume and a balance. The
 * values come from the track itself or, for a changing volume, from its media handler once the
 * movie has been moved to the time; what the handler does not answer is taken from the track.
 */
#include "formats/sound/older/track_volume.h"

#include <algorithm>

#include "export/sound/movie_sound.h"
#include "host/media_handler_calls.h"
#include "host/tracks.h"

namespace soundfile::older {
namespace {

using exporting::BalanceOf;

Instance HandlerOf(Track track) { return HostMediaGetHandler(HostTrackMedia(track)); }

// Balance lowers the side that it points away from.
Volumes Balanced(i32 volume, i32 balance) {
  constexpr i32 kOneSide = 128;
  // One below full counts as full, and a negative volume as silence.
  volume = volume == kFullVolume - 1 ? kFullVolume : std::max(volume, 0);
  // A volume of 256 with a balance of 64 shifts by 128: left 128, right 256.
  const i32 shift = volume * std::clamp(balance, -kOneSide, kOneSide) / kOneSide;
  return {static_cast<u16>(volume - std::max(shift, 0)),
          static_cast<u16>(volume + std::min(shift, 0))};
}

}  // namespace

Volumes VolumesOf(Track track) { return Balanced(HostTrackGetVolume(track), BalanceOf(track)); }

Volumes VolumesAt(Track track, i32 time) {
  constexpr u32 kToSettle = 0x200;
  const Movie movie = HostTrackGetMovie(track);
  HostMovieGoToTime(movie, time);
  HostMovieIdle(movie, kToSettle, 0);
  i16 volume = 0, balance = 0;
  if (CallMediaHandlerGetVolume(HandlerOf(track), &volume) != kSuccess) return VolumesOf(track);
  if (CallMediaHandlerGetStereoBalance(HandlerOf(track), &balance) != kSuccess)
    balance = BalanceOf(track);
  return Balanced(volume, balance);
}

}  // namespace soundfile::older
