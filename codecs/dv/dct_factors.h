#pragma once

#include "support/types.h"

// The factors of the eight-point DCT and its inverse, x 32768.
namespace dv {

inline constexpr i16 kCos4 = 23170;  // cos pi/4
inline constexpr i16 kTan1 = 6518;   // tan pi/16
inline constexpr i16 kTan2 = 13573;  // tan 2 pi/16
inline constexpr i16 kTan3 = 21895;  // tan 3 pi/16

}  // namespace dv
