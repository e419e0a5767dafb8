/*
 * Finds the amplitudes of a block's AC coefficients at a quantisation pattern and the bits that
 * their codes take. AnalyseBlock has to run first, once per transformed block: it rewrites the
 * values as doubled magnitudes with the sign in bit 0, which the other functions read. CountBits
 * builds on Quantise and keeps its answers in the block.
 */
#include "codecs/dv/quantiser.h"

#include <algorithm>
#include <bit>

#include "codecs/dv/run_codes.h"
#include "codecs/dv/vectors.h"

namespace dv {
namespace {

// No real count is negative, while 0 is a valid one: nothing coded.
constexpr i16 kNotCounted = -1;

// At shift s a magnitude m has the amplitude (m + 2^s) >> (s + 1). A value is m x 2, plus the sign:
// the upper half of its product with 2^(15 - s) is m >> s, and half of that, rounded up, is it.
struct Factors {
  alignas(16) u16 at[kQuantPatterns][64];
};

constexpr Factors kFactors = [] {
  // Position 0 keeps the factor 0, so DC never counts as coded.
  Factors factors{};
  for (int pattern = 0; pattern < kQuantPatterns; ++pattern)
    for (int position = 1; position < 64; ++position)
      factors.at[pattern][position] =
          static_cast<u16>(0x8000 >> kQuantShifts[pattern][AreaOf(position)]);
  return factors;
}();

}  // namespace

void AnalyseBlock(Block& block, int lastPosition) {
  constexpr i16 kLargestMagnitude =
      990;  // has an amplitude of 8 bits at the finest step of class 3

  block.dc = block.values[0];
  block.values[0] = 0;
  const I16x8 last = I16x8{} + static_cast<i16>(lastPosition);
  I16x8 positions = {0, 1, 2, 3, 4, 5, 6, 7};
  I16x8 largest{};
  for (int i = 0; i < 64; i += 8) {
    const I16x8 coefficients = Load(&block.values[i]) & (positions <= last);
    const I16x8 sign = coefficients >> 15;  // 0 or -1
    // The XOR makes a negative number its magnitude less 1: -7 becomes 6 and is stored as 2 x 6 +
    // 1 = 13.
    const I16x8 magnitudes = Min(coefficients ^ sign, I16x8{} + kLargestMagnitude);
    Store(&block.values[i], magnitudes + magnitudes - sign);
    largest = Max(largest, magnitudes);
    positions += 8;
  }
  block.largest = largest[0];
  for (int i = 1; i < 8; ++i) block.largest = std::max<i16>(block.largest, largest[i]);
  // Counts of earlier values no longer hold.
  block.bitsAt.fill(kNotCounted);
}

int CountBits(Block& block, int pattern) {
  if (block.bitsAt[pattern] != kNotCounted) return block.bitsAt[pattern];
  int bits = 0;
  // The first area has the smallest shift of each pattern, so if the largest magnitude comes to
  // nothing there, all do. At shift 2, 3 gives (3 + 4) >> 3 = 0 and 4 gives 1.
  const bool anyCoded = block.largest >> kQuantShifts[pattern][0] != 0;
  if (anyCoded) {
    const QuantisedBlock quantised = Quantise(block, pattern);
    int previous = 0;
    // Goes through the set bits from the lowest up. Coded positions 1 and 4 give runs of 0 and 2
    // zeros.
    for (u64 left = quantised.coded; left != 0; left &= left - 1) {
      const int position = std::countr_zero(left);
      bits += CodeLength(position - previous - 1, quantised.amplitudes[position]);
      previous = position;
    }
  }
  block.bitsAt[pattern] = static_cast<i16>(bits);
  return bits;
}

std::array<u8, kAreas> AmplitudeBits(const Block& block) {
  std::array<u8, kAreas> bits{};
  for (int area = 0; area < kAreas; ++area) {
    int all = 0;
    for (int position = kAreaStart[area]; position < kAreaStart[area + 1]; ++position)
      all |= (MagnitudeAt(block, position) + 1) >> 1;
    // An amplitude of 32 leaves 0 here, so 0 doesn't mean an empty area.
    bits[area] = all & 31;
  }
  return bits;
}

QuantisedBlock Quantise(const Block& block, int pattern) {
  const __m128i zero = _mm_setzero_si128();
  const auto amplitudes = [&](int i) {
    const __m128i values = (__m128i)Load(&block.values[i]);
    const __m128i factors = *reinterpret_cast<const __m128i*>(&kFactors.at[pattern][i]);
    return _mm_avg_epu16(_mm_mulhi_epu16(values, factors), zero);
  };
  QuantisedBlock quantised;
  quantised.coded = 0;
  for (int i = 0; i < 64; i += 16) {
    const __m128i bytes = _mm_packus_epi16(amplitudes(i), amplitudes(i + 8));
    _mm_store_si128(reinterpret_cast<__m128i*>(&quantised.amplitudes[i]), bytes);
    const int zeros = _mm_movemask_epi8(_mm_cmpeq_epi8(bytes, zero));
    // The cast cuts the inverted mask to its 16 bits; otherwise the ones above would mark later
    // positions as coded.
    quantised.coded |= u64{static_cast<u16>(~zeros)} << i;
  }
  return quantised;
}

}  // namespace dv
