#pragma once

#include "formats/avi/avi_format.h"

namespace avi {

// One of the two may be null.
struct Streams {
  const VideoStream* video;
  const SoundStream* sound;
};

// All that lies before the first chunk of data. Its length does not depend on what is counted.
std::vector<u8> Headers(Streams streams, u32 dataBytes, u32 indexBytes);

}  // namespace avi
