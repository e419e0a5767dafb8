#pragma once

#include <emmintrin.h>

#include <array>
#include <cstdlib>

#include "codecs/macroblocks/plane.h"
#include "support/byte_order.h"

// Sums of absolute differences, the inner loop of every motion search. A whole sum costs less than
// the branches that would break it off early.
namespace macroblocks {

// Which samples of a block count. The sparse ones are for blocks 16 wide.
enum class Pattern {
  kAll,
  kCheckerboard,  // where column and row are both even or both odd
  kQuarter,       // where both are even
};

constexpr bool Counts(Pattern pattern, int x, int y) {
  if (pattern == Pattern::kCheckerboard) return (x + y) % 2 == 0;
  return pattern == Pattern::kAll || (x % 2 == 0 && y % 2 == 0);
}

// How many rows give 16 samples that count.
constexpr int RowsInVector(int width, Pattern pattern) {
  return pattern == Pattern::kAll ? 16 / width : pattern == Pattern::kCheckerboard ? 2 : 4;
}

// The first 16 samples that count, in an order that is the same for all blocks.
template <int Width, Pattern Kind>
[[gnu::always_inline]] inline __m128i Gather(ConstSamples block) {
  static_assert(Width == 16 || (Kind == Pattern::kAll && (Width == 8 || Width == 4)));
  const auto row = [&](int y) {
    const auto* from = reinterpret_cast<const __m128i*>(block.Row(y));
    if constexpr (Width == 16) return _mm_loadu_si128(from);
    if constexpr (Width == 8) return _mm_loadl_epi64(from);
    if constexpr (Width == 4) return _mm_cvtsi32_si128(LoadLittle<i32>(from));
  };
  const __m128i even = _mm_set1_epi16(0xFF);
  if constexpr (Kind == Pattern::kCheckerboard)
    return _mm_or_si128(_mm_and_si128(even, row(0)), _mm_andnot_si128(even, row(1)));
  else if constexpr (Kind == Pattern::kQuarter)
    return _mm_or_si128(_mm_and_si128(even, row(0)), _mm_slli_epi16(row(2), 8));
  else if constexpr (Width == 16)
    return row(0);
  else if constexpr (Width == 8)
    return _mm_unpacklo_epi64(row(0), row(1));
  else
    return _mm_unpacklo_epi64(_mm_unpacklo_epi32(row(0), row(1)),
                              _mm_unpacklo_epi32(row(2), row(3)));
}

// Width and height are 4, 8 or 16.
template <int Width, int Height, Pattern Kind = Pattern::kAll>
inline int BlockDifference(ConstSamples a, ConstSamples b) {
  __m128i sums = _mm_setzero_si128();
#pragma GCC unroll 16
  for (int y = 0; y < Height; y += RowsInVector(Width, Kind))
    sums = _mm_add_epi32(
        sums, _mm_sad_epu8(Gather<Width, Kind>(a.At(0, y)), Gather<Width, Kind>(b.At(0, y))));
  return _mm_cvtsi128_si32(_mm_add_epi32(sums, _mm_unpackhi_epi64(sums, sums)));
}

// What BlockDifference is checked and timed against.
template <int Width, int Height, Pattern Kind = Pattern::kAll>
int PlainBlockDifference(ConstSamples a, ConstSamples b) {
  int sum = 0;
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x)
      if (Counts(Kind, x, y)) sum += std::abs(a.Row(y)[x] - b.Row(y)[x]);
  return sum;
}

// The difference from a block that has one value everywhere.
template <int Width, int Height, Pattern Kind = Pattern::kAll>
inline int BlockDeviation(ConstSamples block, int value) {
  std::array<u8, 16> flat;
  flat.fill(static_cast<u8>(value));
  return BlockDifference<Width, Height, Kind>(block, {flat.data(), 0});
}

template <int Width, int Height, Pattern Kind = Pattern::kAll>
inline int BlockSum(ConstSamples block) {
  return BlockDeviation<Width, Height, Kind>(block, 0);
}

// The sum of the squared differences.
template <int Width, int Height, Pattern Kind = Pattern::kAll>
inline int SquaredBlockDifference(ConstSamples a, ConstSamples b) {
  __m128i sums = _mm_setzero_si128();
  for (int y = 0; y < Height; y += RowsInVector(Width, Kind)) {
    const __m128i left = Gather<Width, Kind>(a.At(0, y)), right = Gather<Width, Kind>(b.At(0, y));
    const __m128i distances = _mm_sub_epi8(_mm_max_epu8(left, right), _mm_min_epu8(left, right));
    const __m128i even = _mm_and_si128(distances, _mm_set1_epi16(0xFF));
    const __m128i odd = _mm_srli_epi16(distances, 8);
    sums = _mm_add_epi32(sums, _mm_add_epi32(_mm_madd_epi16(even, even), _mm_madd_epi16(odd, odd)));
  }
  sums = _mm_add_epi32(sums, _mm_unpackhi_epi64(sums, sums));
  return _mm_cvtsi128_si32(_mm_add_epi32(sums, _mm_srli_epi64(sums, 32)));
}

}  // namespace macroblocks
