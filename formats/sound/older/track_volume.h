#pragma once

#include "host/movies.h"

// How loud a track is on either side.
namespace soundfile::older {

struct Volumes {
  u16 left = kFullVolume, right = kFullVolume;
};

Volumes VolumesOf(Track track);
// Those of a track with changing volume, for which the movie is moved to that time.
Volumes VolumesAt(Track track, i32 time);

}  // namespace soundfile::older
