#pragma once

#include "support/types.h"

namespace exporting {

constexpr u32 kLevel1b = 0x1000B;

// The highest frame rate that a level of H.264 (its level_idc) allows frames of that size; 0 for an
// unknown level, and for frames that are too large for it.
Fixed MaxFrameRateForLevel(u32 level, u32 width, u32 height);

}  // namespace exporting
