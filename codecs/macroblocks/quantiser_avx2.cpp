#include <immintrin.h>

#include "codecs/macroblocks/quantiser.h"
#include "codecs/zigzag.h"

#pragma GCC target("avx2")

namespace macroblocks {
namespace {

// Byte shuffles that take from two rows of levels what belongs into one half of the zigzag order.
struct Shuffles {
  alignas(32) u8 bytes[4][64];
};
constexpr Shuffles kShuffles = [] {
  constexpr u8 kNothing = 0x80;
  Shuffles shuffles{};
  for (int rows = 0; rows < 4; ++rows)
    for (int k = 0; k < 64; ++k)
      shuffles.bytes[rows][k] = kZigzag[k] / 16 == rows ? kZigzag[k] % 16 : kNothing;
  return shuffles;
}();

// Even numbers below 2048, times this, have their quotient by 2 x quantiser in the upper 16 bits.
constexpr auto kReciprocals = [] {
  std::array<u16, kCoarsestQuantiser + 1> reciprocals{};
  for (int quantiser = kFinestQuantiser; quantiser <= kCoarsestQuantiser; ++quantiser)
    reciprocals[quantiser] = static_cast<u16>((0x8000 + quantiser - 1) / quantiser);
  return reciprocals;
}();

// Quantises two rows in place. The answer has their 16 levels, as bytes, in both of its halves.
[[gnu::always_inline]] inline __m256i QuantiseRows(i16* rows, int quantiser) {
  const __m256i offset = _mm256_set1_epi16(static_cast<i16>(LevelOffset(quantiser)));
  const __m256i coefficients = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(rows));
  const __m256i excess = _mm256_subs_epu16(_mm256_abs_epi16(coefficients), offset);
  const __m256i quotients =
      _mm256_mulhi_epu16(_mm256_and_si256(excess, _mm256_set1_epi16(~1)),
                         _mm256_set1_epi16(static_cast<i16>(kReciprocals[quantiser])));
  const __m256i magnitudes = _mm256_min_epi16(quotients, _mm256_set1_epi16(kLargestLevel));
  const __m256i levels = _mm256_sign_epi16(magnitudes, coefficients);

  const __m256i step = _mm256_set1_epi16(static_cast<i16>(2 * quantiser));
  const __m256i restored = _mm256_add_epi16(_mm256_mullo_epi16(magnitudes, step), offset);
  _mm256_storeu_si256(reinterpret_cast<__m256i*>(rows), _mm256_sign_epi16(restored, levels));
  return _mm256_permute4x64_epi64(_mm256_packs_epi16(levels, levels), 0x88);
}

}  // namespace

void QuantiseAvx2(QuantisedBlock& block, int quantiser) {
  __m256i levels[4];
  for (int rows = 0; rows < 4; ++rows)
    levels[rows] = QuantiseRows(&block.coefficients[16 * rows], quantiser);

  u64 zeros = 0;
  for (const int k : {0, 32}) {
    __m256i half = _mm256_setzero_si256();
    for (int rows = 0; rows < 4; ++rows)
      half |= _mm256_shuffle_epi8(
          levels[rows],
          _mm256_load_si256(reinterpret_cast<const __m256i*>(&kShuffles.bytes[rows][k])));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(&block.levels[k]), half);
    const u32 mask = _mm256_movemask_epi8(_mm256_cmpeq_epi8(half, _mm256_setzero_si256()));
    zeros |= u64{mask} << k;
  }
  block.nonZero = ~zeros;
}

}  // namespace macroblocks
