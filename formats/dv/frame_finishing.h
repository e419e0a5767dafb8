#pragma once

#include <span>

#include "formats/dv/stream_kind.h"

namespace dv {

struct FrameSound {
  SoundKind kind;
  std::span<const i16> stereo;  // as many pairs as the cadence says; none for a frame without sound
};

// Makes a compressed picture a frame of the stream: sets what its headers say of format, shape and
// interlace, and replaces its sound. False, and nothing is changed, unless it has a frame's size.
bool FinishFrame(std::span<u8> frame, const StreamKind& kind, const FrameSound& sound);

}  // namespace dv
