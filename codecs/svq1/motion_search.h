#pragma once

#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/svq1/macroblock.h"

namespace svq1 {

// No vector leads out of the plane.
struct MotionSearch {
  macroblocks::ConstPlane source;
  const macroblocks::HalfPelPlanes& reference;
  macroblocks::Rows<const u16> referenceSums;  // of the 8 x 8 block that begins at each sample
  int range;                                   // whole samples, at most 15
  int goodEnough;                              // an error that is not worth searching for a better
  bool fast;

  // Gives each macroblock its motion, and answers the sum of the errors that are left.
  i64 Run(const Macroblocks& all) const;
};

}  // namespace svq1
