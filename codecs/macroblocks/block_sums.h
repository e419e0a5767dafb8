#pragma once

#include "codecs/macroblocks/plane.h"

namespace macroblocks {

// Gives every position of the plane and its border at which a whole block of 16 x 16 begins the sum
// of that block; `sums` has the plane's size and border. Two blocks differ by at least the
// difference of their sums, which spares a full search most of its positions.
void SumAllBlocks16x16(const ConstPlane& plane, const PlaneOf<u16>& sums);

}  // namespace macroblocks
