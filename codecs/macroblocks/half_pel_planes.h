#pragma once

#include <array>

#include "codecs/macroblocks/plane.h"

namespace macroblocks {

// A reference plane as it looks from half a sample to the right, below, and both: built once a
// picture, so that a block at any half-pel position is plain samples. Halves are rounded up.
class HalfPelPlanes {
 public:
  // Builds the three planes, which have the reference's size and border, over that border too.
  // Behind the last column and row these are taken to repeat.
  HalfPelPlanes(const ConstPlane& reference, const Plane& right, const Plane& below,
                const Plane& diagonal);

  // The position is in half samples.
  ConstSamples At(int x, int y) const { return planes_[(x & 1) + 2 * (y & 1)].At(x >> 1, y >> 1); }

 private:
  std::array<ConstSamples, 4> planes_;
};

}  // namespace macroblocks
