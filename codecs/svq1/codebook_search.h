#pragma once

#include <immintrin.h>

#include <algorithm>
#include <bit>
#include <climits>
#include <cstdlib>

#include "codecs/svq1/block_tree.h"

// The inner loops of the tree coder. Residuals and vectors are bytes with kBias added, so that the
// processor's sums of byte differences serve. Size is that of a node: 8, 16, 32 or 64.
namespace svq1 {

constexpr int kBias = 128;

struct Match {
  int index, error;

  bool operator==(const Match&) const = default;
};

// Finds the first of a stage's vectors whose sum of absolute differences is the least. The vector
// forms are checked and timed against this.
template <int Size>
Match PlainFindNearest(const u8* residual, const u8* stage) {
  Match best{0, INT_MAX};
  for (int index = 0; index < kVectorsInStage; ++index) {
    int error = 0;
    for (int i = 0; i < Size; ++i) error += std::abs(residual[i] - stage[index * Size + i]);
    if (error < best.error) best = {index, error};
  }
  return best;
}

inline __m128i Load8Bytes(const void* from) {
  return _mm_loadl_epi64(static_cast<const __m128i*>(from));
}

inline __m128i Load16Bytes(const void* from) {
  return _mm_loadu_si128(static_cast<const __m128i*>(from));
}

// The errors of four vectors in a row, 32 bits each.
template <int Size>
[[gnu::always_inline]] inline __m128i FourErrors(const u8* residual, const u8* vectors) {
  if constexpr (Size == 8) {
    const __m128i once = Load8Bytes(residual);
    const __m128i twice = _mm_unpacklo_epi64(once, once);
    return _mm_packs_epi32(_mm_sad_epu8(twice, Load16Bytes(vectors)),
                           _mm_sad_epu8(twice, Load16Bytes(vectors + 16)));
  } else {
    __m128i halves[4] = {};
    for (int index = 0; index < 4; ++index)
      for (int i = 0; i < Size; i += 16)
        halves[index] = _mm_add_epi32(
            halves[index],
            _mm_sad_epu8(Load16Bytes(residual + i), Load16Bytes(vectors + index * Size + i)));
    return _mm_madd_epi16(_mm_packs_epi32(_mm_packs_epi32(halves[0], halves[1]),
                                          _mm_packs_epi32(halves[2], halves[3])),
                          _mm_set1_epi16(1));
  }
}

template <int Size>
[[gnu::always_inline]] inline Match FindNearestSse2(const u8* residual, const u8* stage) {
  const __m128i low = _mm_packs_epi32(FourErrors<Size>(residual, stage),
                                      FourErrors<Size>(residual, stage + 4 * Size));
  const __m128i high = _mm_packs_epi32(FourErrors<Size>(residual, stage + 8 * Size),
                                       FourErrors<Size>(residual, stage + 12 * Size));
  __m128i least = _mm_min_epi16(low, high);
  least = _mm_min_epi16(least, _mm_shuffle_epi32(least, 0b01'00'11'10));
  least = _mm_min_epi16(least, _mm_shuffle_epi32(least, 0b10'11'00'01));
  least = _mm_min_epi16(least, _mm_or_si128(_mm_slli_epi32(least, 16), _mm_srli_epi32(least, 16)));
  const unsigned where =
      _mm_movemask_epi8(_mm_packs_epi16(_mm_cmpeq_epi16(low, least), _mm_cmpeq_epi16(high, least)));
  return {std::countr_zero(where), _mm_extract_epi16(least, 0)};
}

// 16 bytes each from the vectors of the two halves of a stage.
template <int Size>
[[gnu::target("avx2")]] inline __m256i FromBothHalves(const u8* vectors) {
  return _mm256_inserti128_si256(_mm256_castsi128_si256(Load16Bytes(vectors)),
                                 Load16Bytes(vectors + kVectorsInStage / 2 * Size), 1);
}

// Vectors 0 to 7 are in the lower half of each register, 8 to 15 in the upper.
template <int Size>
[[gnu::target("avx2")]] inline Match FindNearestAvx2(const u8* residual, const u8* stage) {
  __m256i errors;  // 16 bits each
  if constexpr (Size == 8) {
    const __m256i own = _mm256_broadcastq_epi64(Load8Bytes(residual));
    __m256i pairs[4];
    for (int i = 0; i < 4; ++i)
      pairs[i] = _mm256_sad_epu8(own, FromBothHalves<Size>(stage + 16 * i));
    errors = _mm256_packs_epi32(_mm256_packs_epi32(pairs[0], pairs[1]),
                                _mm256_packs_epi32(pairs[2], pairs[3]));
  } else {
    __m256i fours[2] = {};  // of the first and the second eight bytes of 16
    for (int index = 7; index >= 0; --index) {
      __m256i sums = _mm256_setzero_si256();
      for (int i = 0; i < Size; i += 16)
        sums = _mm256_add_epi64(
            sums, _mm256_sad_epu8(_mm256_broadcastsi128_si256(Load16Bytes(residual + i)),
                                  FromBothHalves<Size>(stage + index * Size + i)));
      fours[index / 4] = _mm256_or_si256(_mm256_slli_epi64(fours[index / 4], 16), sums);
    }
    errors = _mm256_add_epi16(_mm256_unpacklo_epi64(fours[0], fours[1]),
                              _mm256_unpackhi_epi64(fours[0], fours[1]));
  }
  // The least, with its place above it; the other way round, one minimum finds both.
  const auto low =
      static_cast<u32>(_mm_cvtsi128_si32(_mm_minpos_epu16(_mm256_castsi256_si128(errors))));
  const auto high =
      static_cast<u32>(_mm_cvtsi128_si32(_mm_minpos_epu16(_mm256_extracti128_si256(errors, 1))));
  const u32 least = std::min(std::rotl(low, 16), std::rotl(high, 16) + kVectorsInStage / 2);
  return {static_cast<int>(least & 0xFFFF), static_cast<int>(least >> 16)};
}

// The differences are held to what a byte holds.
template <int Size>
void SubtractVector(const u8* vector, u8* residual) {
  constexpr int kStep = std::min(Size, 16);
  const __m128i bias = _mm_set1_epi8(-kBias);
  const auto unbiased = [&](const u8* bytes) {
    return _mm_xor_si128(kStep == 8 ? Load8Bytes(bytes) : Load16Bytes(bytes), bias);
  };
  for (int i = 0; i < Size; i += kStep) {
    const __m128i left =
        _mm_xor_si128(_mm_subs_epi8(unbiased(residual + i), unbiased(vector + i)), bias);
    std::memcpy(residual + i, &left, kStep);
  }
}

// Takes the means of two runs of eight samples out of them; what is left is held to a byte.
inline __m128i WithoutMeans(const i16* samples, int firstMean, int secondMean) {
  const auto less = [](const i16* run, int mean) {
    return _mm_sub_epi16(Load16Bytes(run), _mm_set1_epi16(static_cast<i16>(mean)));
  };
  return _mm_xor_si128(_mm_packs_epi16(less(samples, firstMean), less(samples + 8, secondMean)),
                       _mm_set1_epi8(-kBias));
}

}  // namespace svq1
