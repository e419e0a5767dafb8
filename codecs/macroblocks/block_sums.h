#pragma once

#include <emmintrin.h>

#include <array>

#include "codecs/macroblocks/plane.h"

// Two blocks of 16 x 16 differ by at least the differences of their quadrants' sums. That spares a
// full search most of its positions.
namespace macroblocks {

// Gives every position of the plane and its border at which a whole block of 8 x 8 begins the sum
// of that block; `sums` has the plane's size and border.
void SumAllBlocks8x8(const ConstPlane& plane, const PlaneOf<u16>& sums);

// Of one block of 16 x 16.
class QuadrantSums {
 public:
  static constexpr int kPositions = 32;
  static constexpr std::array<u16, kPositions> kNoPenalties{};

  explicit QuadrantSums(ConstSamples block);

  // Of the blocks that begin at 32 positions in a row, bit i is set unless the i-th must differ by
  // `limit` or more, with its penalty added. What SumAllBlocks8x8 made is read from the first
  // position on: 40 sums, and as many 8 rows below.
  u32 FindNear(Rows<const u16> sums, int limit, const u16* penalties = kNoPenalties.data()) const;

 private:
  __m128i sums_[4];  // each in all lanes
};

}  // namespace macroblocks
