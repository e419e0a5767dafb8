/*
 * Bounds the difference of two 16 x 16 blocks from below by the sums of their quadrants.
 * SumAllBlocks8x8 must first fill the table for a plane; QuadrantSums then compares one block's
 * four sums with 32 positions of it at a time. A sum is at most 64 * 255 = 16320, so 16 bits hold
 * it.
 */
#include "codecs/macroblocks/block_sums.h"

#include <algorithm>

#include "codecs/macroblocks/block_difference.h"
#include "support/avx2.h"

namespace macroblocks {
namespace {

constexpr int kSize = 8;
constexpr int kStripWidth = 512;  // positions; the sums of their columns are kept on the stack

// Between rounds each column's sum covers 7 rows. A round adds the eighth, adds up 8 neighbouring
// columns for each position, and takes the top row away again.
void SumStrip(ConstSamples samples, int width, int height, Rows<u16> sums) {
  const int columnCount = width + kSize - 1;
  u16 columns[kStripWidth + kSize] = {};
  for (int y = 0; y < kSize - 1; ++y)
    for (int x = 0; x < columnCount; ++x) columns[x] += samples.Row(y)[x];

  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < columnCount; ++x) columns[x] += samples.Row(y + kSize - 1)[x];
    for (int x = 0; x < width; ++x) {
      u16 sum = 0;
      for (int i = 0; i < kSize; ++i) sum += columns[x + i];
      sums.Row(y)[x] = sum;
    }
    for (int x = 0; x < columnCount; ++x) columns[x] -= samples.Row(y)[x];
  }
}

}  // namespace

void SumAllBlocks8x8(const ConstPlane& plane, const PlaneOf<u16>& sums) {
  const ConstPlane whole = plane.WithBorder();
  const int width = whole.width - kSize + 1, height = whole.height - kSize + 1;
  for (int x = 0; x < width; x += kStripWidth)
    RunVectorized([](auto... arguments) { SumStrip(arguments...); }, whole.At(x, 0),
                  std::min(width - x, kStripWidth), height, sums.WithBorder().At(x, 0));
}

QuadrantSums::QuadrantSums(ConstSamples block) {
  for (int q = 0; q < 4; ++q)
    sums_[q] = _mm_set1_epi16(
        static_cast<i16>(BlockSum<kSize, kSize>(block.At(q % 2 * kSize, q / 2 * kSize))));
}

u32 QuadrantSums::FindNear(Rows<const u16> sums, int limit, const u16* penalties) const {
  const auto load = [](const u16* eight) {
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(eight));
  };
  const __m128i limits = _mm_set1_epi16(static_cast<i16>(limit));
  const auto areFar = [&](int first) {
    __m128i bounds = load(penalties + first);
    for (int q = 0; q < 4; ++q) {
      const __m128i own = sums_[q],
                    other = load(sums.At(first + q % 2 * kSize, q / 2 * kSize).first);
      // One of the two saturated differences is 0, so OR gives the absolute difference. The
      // addition saturates too, because a bound that wrapped past 65535 would look near.
      bounds = _mm_adds_epu16(bounds,
                              _mm_or_si128(_mm_subs_epu16(other, own), _mm_subs_epu16(own, other)));
    }
    // A lane is far once its bound reaches the limit: differences of 30, 40, 20 and 10 are far for
    // a limit of 100.
    return _mm_cmpeq_epi16(_mm_subs_epu16(limits, bounds), _mm_setzero_si128());
  };
  const auto sixteen = [&](int first) {
    return static_cast<u32>(_mm_movemask_epi8(_mm_packs_epi16(areFar(first), areFar(first + 8))));
  };
  return ~(sixteen(0) | sixteen(16) << 16);
}

}  // namespace macroblocks
