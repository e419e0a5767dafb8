/*
 * Computes both transforms with AVX2, to the same results as the plain forms in dct.cpp. A block
 * is widened to eight vectors of 32-bit lanes, goes through the shared passes with transpositions
 * between them, and is packed back to 16 bits. The forward transform stays in floats until the
 * end, while the inverse rounds its weighted coefficients to integers before the first pass.
 */
#include <immintrin.h>

#include "codecs/macroblocks/dct.h"
#include "codecs/macroblocks/dct_passes.h"

#pragma GCC target("avx2")

// A vector holds one row, so a pass over eight vectors transforms all columns at once; for the rows
// the block is transposed.
namespace macroblocks {
namespace {

using Integers = i32 __attribute__((vector_size(32)));
using Floats = f32 __attribute__((vector_size(32)));

[[gnu::always_inline]] inline void LoadRows(const Block& block, Floats (&rows)[8]) {
  for (int i = 0; i < 8; ++i)
    rows[i] = _mm256_cvtepi32_ps(
        _mm256_cvtepi16_epi32(_mm_load_si128(reinterpret_cast<const __m128i*>(&block[8 * i]))));
}

[[gnu::always_inline]] inline void StoreRows(const Integers (&rows)[8], Block& block) {
  for (int i = 0; i < 8; i += 2) {
    const __m256i mixed = _mm256_packs_epi32((__m256i)rows[i], (__m256i)rows[i + 1]);
    // Packing works within each 128-bit half, so quarters of the two rows alternate; 0xD8 takes
    // them in the order 0, 2, 1, 3 to make each row whole again.
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(&block[8 * i]),
                        _mm256_permute4x64_epi64(mixed, 0xD8));
  }
}

// Transposes each quarter of 4 x 4 by two rounds of interleaving; then two quarters trade places.
template <class Vector>
[[gnu::always_inline]] inline void Transpose(Vector (&rows)[8]) {
  __m256i pairs[8], fours[8];
  for (int i = 0; i < 8; i += 2) {
    pairs[i] = _mm256_unpacklo_epi32((__m256i)rows[i], (__m256i)rows[i + 1]);
    pairs[i + 1] = _mm256_unpackhi_epi32((__m256i)rows[i], (__m256i)rows[i + 1]);
  }
  for (int i = 0; i < 8; i += 2) {
    // Runs through 0, 1, 4, 5: pairs that lie two apart hold the same columns of neighbouring
    // rows.
    const int from = (i & 4) + (i & 2) / 2;
    fours[i] = _mm256_unpacklo_epi64(pairs[from], pairs[from + 2]);
    fours[i + 1] = _mm256_unpackhi_epi64(pairs[from], pairs[from + 2]);
  }
  for (int i = 0; i < 4; ++i) {
    // The low half of fours[i] has column i of its four rows, the high half column i + 4. So 0x20
    // joins two low halves and 0x31 two high ones.
    rows[i] = (Vector)_mm256_permute2x128_si256(fours[i], fours[i + 4], 0x20);
    rows[i + 4] = (Vector)_mm256_permute2x128_si256(fours[i], fours[i + 4], 0x31);
  }
}

// Ties go to even in the usual rounding mode, but away from zero in the plain form. A test in
// dct_test.cpp shows that both agree for edge coefficients from 0 to 2047.
Integers Rounded(Floats values) { return (Integers)_mm256_cvtps_epi32(values); }

}  // namespace

void ForwardDctAvx2(Block& block) {
  Floats rows[8];
  LoadRows(block, rows);
  Transpose(rows);
  ForwardRowPass(rows);
  Transpose(rows);
  ForwardColumnPass(rows);
  Integers truncated[8];
  for (int i = 0; i < 8; ++i) truncated[i] = (Integers)_mm256_cvttps_epi32(rows[i]);
  StoreRows(truncated, block);
}

void InverseDctAvx2(Block& block, PassOrder order) {
  Floats coefficients[8];
  LoadRows(block, coefficients);
  Integers rows[8];
  for (int i = 0; i < 8; ++i)
    rows[i] = Rounded(coefficients[i] * _mm256_loadu_ps(&kInverseWeights.whole[8 * i])) +
              Rounded(coefficients[i] * _mm256_loadu_ps(&kInverseWeights.fraction[8 * i]));

  // Either order transposes twice in all, so the block ends upright.
  if (order == PassOrder::kRowsFirst) Transpose(rows);
  InversePass(rows);
  Transpose(rows);
  InversePass(rows);
  if (order == PassOrder::kColumnsFirst) Transpose(rows);

  for (Integers& row : rows) row = (row + kInverseHalf) >> kInverseBits;
  StoreRows(rows, block);
}

}  // namespace macroblocks
