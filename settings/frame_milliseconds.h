#pragma once

#include "support/types.h"

namespace settings {

// How long a frame lasts, rounded; 0 without a frame rate.
constexpr u32 FrameMilliseconds(Fixed frameRate) {
  if (frameRate <= 0) return 0;
  const i64 twice = (i64{2000} << 16) / frameRate;
  return static_cast<u32>((twice + 1) / 2);
}

}  // namespace settings
