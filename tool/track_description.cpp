/*
 * Fetches a track's first sample description and reads the sound's codec from it; a failure gives
 * an empty handle, and from that the code 0.
 */
#include "tool/track_description.h"

#include "host/image_records.h"
#include "host/media.h"
#include "host/stream_formats.h"
#include "host/tracks.h"

OwnedHandle DescriptionIn(Track track) {
  OwnedHandle description(HostHandleNewA(0));
  HostMediaGetSampleDescription(HostTrackMedia(track), 1, description.Get());
  return HostMovieError() == kSuccess ? std::move(description) : OwnedHandle();
}

FourCC SoundCodecOf(Movie movie) {
  const OwnedHandle description =
      DescriptionIn(HostMovieTrackWithCharacteristic(movie, 1, 'soun', kTrackByMediaType));
  return description ? DescriptionOf(description.Get()).codecType : 0;
}

bool HasTwelveBits(Movie movie, f64 soundRate) {
  // Above 32000 Hz the description is not looked up at all.
  return soundRate <= 32000 && IsDvSound(SoundCodecOf(movie));
}
