#pragma once

#include "host/owned.h"
#include "host/settings_calls.h"
#include "host/tracks.h"

// The picture with which a dialog previews what its user chooses.

using OwnedPicture = Owned<PictureHandle, HostPictureRelease>;

// What the track or, for 0, the movie shows now; none without a movie.
inline OwnedPicture TakeTestPicture(Movie movie, Track track) {
  if (!movie) return {};
  const i32 now = HostMovieGetCurrentTime(movie, nullptr);
  return OwnedPicture(track ? HostTrackPictureAt(track, now) : HostMoviePictureAt(movie, now));
}

// Runs the dialog for sequences of an instance of image or video settings. The picture may be null.
// Settings use theirs in place and for ever, so it is taken back afterwards.
inline ComponentResult RequestSettingsWithPicture(Instance settings, PictureHandle picture,
                                                  const Rect* part, i16 flags) {
  CallStdCompressionSetTestImagePicture(settings, picture, part, flags);
  const ComponentResult result = CallStdCompressionRequestSequenceSettings(settings);
  CallStdCompressionSetTestImagePicture(settings, nullptr, nullptr, 0);
  return result;
}

inline ComponentResult RequestSettingsForMovie(Instance settings, Movie movie, Track track) {
  constexpr i16 kTestImageFlags = 7;
  return RequestSettingsWithPicture(settings, TakeTestPicture(movie, track).Get(), nullptr,
                                    kTestImageFlags);
}
