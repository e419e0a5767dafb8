#pragma once

#include "formats/frame_rate.h"

namespace flic {

constexpr Fixed kUsualFrameRate = 10 << 16;

struct ExportSettings {
  enum Colours : u32 {
    kOptimal = 1,   // found in a first pass over the frames
    kOwnTable = 2,  // the component's resource
    kStandard = 3,  // the host's table for 8 bits
  };

  Colours colours = kOwnTable;
  Fixed frameRate = formats::kRateNotSet;  // 0 = the usual one
};

}  // namespace flic
