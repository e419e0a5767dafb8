#pragma once

#include "codecs/h261/picture_format.h"

namespace h261 {

// Whole-pel vectors of -7 to 7 that keep every macroblock inside the picture. Only those in odd
// columns and odd rows are searched; the others choose among the vectors of their neighbours.
void FindMotion(const macroblocks::ConstPlane& source, const macroblocks::ConstPlane& reference,
                MacroblockMap<MotionVector>& vectors);

}  // namespace h261
