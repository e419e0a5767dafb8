/*
 * Builds the half-sample planes of a reference in one pass over its rows, border included, each
 * row being averaged with the one below it. Lookups then only pick one of four planes by the low
 * bits of the position. The object keeps views, so the memory of the reference and of the three
 * planes has to outlive it.
 */
#include "codecs/macroblocks/half_pel_planes.h"

#include <algorithm>

#include "support/avx2.h"

namespace macroblocks {
namespace {

u8 Mean(u8 a, u8 b) { return static_cast<u8>((a + b + 1) >> 1); }

void InterpolateRow(const u8* upper, const u8* lower, int width, u8* __restrict right,
                    u8* __restrict below, u8* __restrict diagonal) {
  const int last = width - 1;
  for (int x = 0; x < last; ++x) {
    right[x] = Mean(upper[x], upper[x + 1]);
    below[x] = Mean(upper[x], lower[x]);
    diagonal[x] = static_cast<u8>((upper[x] + upper[x + 1] + lower[x] + lower[x + 1] + 2) >> 2);
  }
  // The last column has no right neighbour and counts as its own, which turns the four-sample mean
  // into the vertical one: (2a + 2b + 2) >> 2 is (a + b + 1) >> 1.
  right[last] = upper[last];
  below[last] = diagonal[last] = Mean(upper[last], lower[last]);
}

}  // namespace

HalfPelPlanes::HalfPelPlanes(const ConstPlane& reference, const Plane& right, const Plane& below,
                             const Plane& diagonal)
    : planes_{reference, right.At(0, 0), below.At(0, 0), diagonal.At(0, 0)} {
  const ConstPlane whole = reference.WithBorder();
  for (int y = 0; y < whole.height; ++y)
    RunVectorized([](auto... arguments) { InterpolateRow(arguments...); }, whole.Row(y),
                  whole.Row(std::min(y + 1, whole.height - 1)), whole.width,
                  right.WithBorder().Row(y), below.WithBorder().Row(y),
                  diagonal.WithBorder().Row(y));
}

}  // namespace macroblocks
