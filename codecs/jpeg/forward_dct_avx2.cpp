#include <immintrin.h>

#include "codecs/jpeg/forward_dct.h"
#include "codecs/jpeg/standard_tables.h"

#pragma GCC target("avx2")

// The same arithmetic as in forward_dct.cpp on 16 lanes: 8 of the left block, 8 of the right one.
namespace jpeg {
namespace {

using Lanes = i16 __attribute__((vector_size(32)));

__m256i Bits(Lanes lanes) { return reinterpret_cast<__m256i>(lanes); }
Lanes Load(const void* from) {
  return reinterpret_cast<Lanes>(_mm256_load_si256(static_cast<const __m256i*>(from)));
}
Lanes LoadForBoth(const void* from) {
  return reinterpret_cast<Lanes>(
      _mm256_broadcastsi128_si256(_mm_load_si128(static_cast<const __m128i*>(from))));
}

Lanes Scale(Lanes value, i16 factor) {
  return reinterpret_cast<Lanes>(_mm256_mulhrs_epi16(Bits(value), _mm256_set1_epi16(factor)));
}

[[gnu::always_inline]] inline void Transform(Lanes (&v)[8]) {
  const Lanes s07 = v[0] + v[7], s16 = v[1] + v[6], s25 = v[2] + v[5], s34 = v[3] + v[4];
  const Lanes d07 = v[0] - v[7], d16 = v[1] - v[6], d25 = v[2] - v[5], d34 = v[3] - v[4];

  const Lanes e0 = s07 + s34, e1 = s16 + s25, e2 = s07 - s34, e3 = s25 - s16;
  v[0] = e0 + e1;
  v[4] = e0 - e1;
  v[2] = e2 + Scale(e3, -kTanPi8);
  v[6] = Scale(e2, kTanPi8) + e3;

  const Lanes f = Scale(d16 - d25, kCosPi4), g = Scale(d16 + d25, kCosPi4);
  const Lanes p = d34 + f, q = d34 - f, r = d07 - g, t = d07 + g;
  v[1] = t + Scale(p, kTanPi16);
  v[7] = Scale(t, kTanPi16) - p;
  v[5] = q + Scale(r, kTan3Pi16);
  v[3] = r + Scale(q, -kTan3Pi16);
}

// Swaps rows and columns within each block: three perfect shuffles of all 64 lanes do.
[[gnu::always_inline]] inline void Transpose(Lanes (&v)[8]) {
  for (int round = 0; round < 3; ++round) {
    Lanes shuffled[8];
    for (int i = 0; i < 4; ++i) {
      shuffled[2 * i] = reinterpret_cast<Lanes>(_mm256_unpacklo_epi16(Bits(v[i]), Bits(v[i + 4])));
      shuffled[2 * i + 1] =
          reinterpret_cast<Lanes>(_mm256_unpackhi_epi16(Bits(v[i]), Bits(v[i + 4])));
    }
    for (int i = 0; i < 8; ++i) v[i] = shuffled[i];
  }
}

// Byte shuffles that take from one row what belongs into one eighth of the zigzag order.
struct ZigzagShuffles {
  alignas(32) u8 bytes[8][8][32];  // eighth, row; the same for both blocks
  bool used[8][8];
};
constexpr ZigzagShuffles kZigzagShuffles = [] {
  ZigzagShuffles shuffles{};
  for (int eighth = 0; eighth < 8; ++eighth)
    for (int row = 0; row < 8; ++row)
      for (int i = 0; i < 8; ++i) {
        const int from = kZigzag[eighth * 8 + i];
        const bool here = from / 8 == row;
        shuffles.used[eighth][row] |= here;
        for (int byte = 0; byte < 2; ++byte)
          for (const int block : {0, 16})
            shuffles.bytes[eighth][row][block + 2 * i + byte] = here ? from % 8 * 2 + byte : 0x80;
      }
  return shuffles;
}();

Lanes Zigzag(const Lanes (&rows)[8], int eighth) {
  __m256i result = _mm256_setzero_si256();
#pragma GCC unroll 8
  for (int row = 0; row < 8; ++row)
    if (kZigzagShuffles.used[eighth][row])
      result = _mm256_or_si256(
          result,
          _mm256_shuffle_epi8(Bits(rows[row]), Bits(Load(kZigzagShuffles.bytes[eighth][row]))));
  return reinterpret_cast<Lanes>(result);
}

}  // namespace

void TransformAvx2(const BlockPair& samples, const QuantMultipliers& quantiser,
                   QuantisedBlock (&blocks)[2]) {
  Lanes v[8];
  for (int row = 0; row < 8; ++row) v[row] = Load(samples.rows[row]);
  Transpose(v);
  Transform(v);
  Transpose(v);
  Transform(v);

  // (m x c + half) >> shift needs the upper 16 bits of the product alone, since half is a multiple
  // of 2^16. The product is a signed one: a multiplier of 2^15 or more counts as m - 2^16, which
  // adding c puts right.
  const __m128i shift = _mm_cvtsi32_si128(quantiser.shift - 16);
  const Lanes half =
      reinterpret_cast<Lanes>(_mm256_set1_epi16(static_cast<i16>(1 << (quantiser.shift - 17))));
  for (int row = 0; row < 8; ++row) {
    const Lanes multiplier = LoadForBoth(&quantiser.multipliers[row * 8]);
    Lanes upper = reinterpret_cast<Lanes>(_mm256_mulhi_epi16(Bits(v[row]), Bits(multiplier)));
    upper += v[row] & (multiplier >> 15);
    const __m256i value = _mm256_sra_epi16(Bits(upper + half), shift);
    v[row] = reinterpret_cast<Lanes>(_mm256_max_epi16(
        _mm256_min_epi16(value, _mm256_set1_epi16(1023)), _mm256_set1_epi16(-1023)));
  }

  u32 zero[4];  // two eighths each: 16 bits of the left block, 16 of the right one
#pragma GCC unroll 4
  for (int quarter = 0; quarter < 4; ++quarter) {
    __m256i eighths[2];
#pragma GCC unroll 2
    for (int i = 0; i < 2; ++i) {
      const int at = quarter * 2 + i;
      eighths[i] = Bits(Zigzag(v, at));
      _mm_store_si128(reinterpret_cast<__m128i*>(&blocks[0].coefficients[at * 8]),
                      _mm256_castsi256_si128(eighths[i]));
      _mm_store_si128(reinterpret_cast<__m128i*>(&blocks[1].coefficients[at * 8]),
                      _mm256_extracti128_si256(eighths[i], 1));
    }
    zero[quarter] = _mm256_movemask_epi8(
        _mm256_cmpeq_epi8(_mm256_packs_epi16(eighths[0], eighths[1]), _mm256_setzero_si256()));
  }
  for (int side = 0; side < 2; ++side) {
    u64 zeros = 0;
    for (int quarter = 0; quarter < 4; ++quarter)
      zeros |= u64{zero[quarter] >> side * 16 & 0xFFFF} << quarter * 16;
    blocks[side].nonZero = ~zeros;
  }
}

}  // namespace jpeg
