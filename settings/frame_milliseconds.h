#pragma once

#include "settings/records.h"

namespace settings {

// How long a frame lasts, rounded; 0 without a frame rate.
constexpr u32 FrameMilliseconds(Fixed frameRate) {
  if (frameRate <= 0) return 0;
  const i64 twice = (i64{2000} << 16) / frameRate;
  return static_cast<u32>((twice + 1) / 2);
}

// A frame lasts as long as its rate says, until a client gives it a duration of its own.
inline void FollowFrameRate(Fixed before, Fixed now, DratRecord& drat) {
  if (drat.frameDuration == FrameMilliseconds(before)) drat.frameDuration = FrameMilliseconds(now);
}

}  // namespace settings
