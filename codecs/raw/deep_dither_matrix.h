#pragma once

#include "support/types.h"

namespace raw {

constexpr int kDeepDitherSize = 64;

// What dithering adds to a 16-bit sample before its low byte is dropped, by row and column of the
// destination modulo 64. The values are spread evenly from -127 to 127 and stand so that
// neighbours differ as much as possible: the error shows as fine grain, without a pattern.
extern const i16 kDeepDitherMatrix[kDeepDitherSize][kDeepDitherSize];

}  // namespace raw
