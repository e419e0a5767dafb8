/*
 * Turns the AC coefficients of a block into amplitudes and counts the bits of their codes, with
 * SSE2 vectors. AnalyseBlock has to run first and only once per transform: it rewrites the values
 * in place, in the form that the other functions read, and clears the stored bit counts. CountBits
 * then quantises at most once per pattern, which keeps a search that returns to a pattern cheap.
 */
#include "codecs/dv/encoder/quantiser.h"

#include <algorithm>
#include <functional>

#include "codecs/dv/encoder/run_codes.h"
#include "codecs/dv/vectors.h"

namespace dv {
namespace {

constexpr i16 kNotCounted = -1;

struct PositionTables {
  // 2^(15 - s) for the quantiser shift s of each position.
  alignas(16) u16 factors[kQuantPatterns][64];
  alignas(16) i16 areaMasks[kAreas][64];
};

constexpr PositionTables kByPosition = [] {
  PositionTables tables{};
  // Starts behind DC, whose factors and masks stay 0, so it never yields an amplitude.
  for (int position = 1; position < 64; ++position) {
    const int area = AreaOf(position);
    for (int pattern = 0; pattern < kQuantPatterns; ++pattern)
      tables.factors[pattern][position] = static_cast<u16>(0x8000 >> kQuantShifts[pattern][area]);
    tables.areaMasks[area][position] = -1;
  }
  return tables;
}();

}  // namespace

void AnalyseBlock(BlockCoding& block, int lastPosition) {
  block.dc = block.values[0];
  const I16x8 last = I16x8{} + static_cast<i16>(lastPosition);
  I16x8 positions = {64, 1, 2, 3, 4, 5, 6, 7};  // puts DC behind any last position
  I16x8 largest{};
  for (int i = 0; i < 64; i += 8) {
    const I16x8 coefficients = Load(&block.values[i]) & (positions <= last);
    // A negative coefficient gets its magnitude less 1, and the sign goes into the lowest bit: 5
    // becomes 10, -5 becomes 4 x 2 + 1 = 9.
    const I16x8 sign = coefficients >> 15;  // 0 or -1
    const I16x8 magnitudes = coefficients ^ sign;
    Store(&block.values[i], magnitudes * 2 - sign);
    largest = Max(largest, magnitudes);
    positions = I16x8{8, 9, 10, 11, 12, 13, 14, 15} + static_cast<i16>(i);
  }
  block.largest = Fold(largest, Max);
  block.bitsAt.fill(kNotCounted);
}

int CountBits(BlockCoding& block, int pattern) {
  if (block.bitsAt[pattern] != kNotCounted) return block.bitsAt[pattern];
  int bits = 0;
  // A magnitude below 2^s quantises to 0, so nothing needs counting then. This relies on area 0
  // having the smallest shift of a pattern.
  const bool anyCoded = block.largest >> kQuantShifts[pattern][0] != 0;
  if (anyCoded) {
    const QuantisedBlock quantised = Quantise(block, pattern);
    ForEachCoded(quantised, [&](int run, int position) {
      bits += CodeLength(run, quantised.amplitudes[position]);
    });
  }
  block.bitsAt[pattern] = static_cast<i16>(bits);
  return bits;
}

std::array<u8, kAreas> AmplitudeBits(const BlockCoding& block) {
  std::array<u8, kAreas> bits;
  for (int area = 0; area < kAreas; ++area) {
    I16x8 amplitudes{};
    for (int i = 0; i < 64; i += 8) {
      const I16x8 magnitudes = Load(&block.values[i]) >> 1;
      // A bit that is clear in the result is clear in all amplitudes of the area: 4 and 6 give 6,
      // so halving loses nothing.
      amplitudes |= (magnitudes + 1) >> 1 & Load(&kByPosition.areaMasks[area][i]);
    }
    bits[area] = Fold(amplitudes, std::bit_or{}) & 31;
  }
  return bits;
}

QuantisedBlock Quantise(const BlockCoding& block, int pattern) {
  // Larger ones are coded like this one.
  constexpr i16 kLargestMagnitude = 990;

  // At shift s a magnitude m has the amplitude (m + 2^s) >> (s + 1). A value is m x 2, plus the
  // sign: the upper half of its product with 2^(15 - s) is m >> s.
  const auto amplitudes = [&](int i) {
    const I16x8 values = Min(Load(&block.values[i]), I16x8{} + (2 * kLargestMagnitude + 1));
    const U16x8 shifted = MultiplyHigh((U16x8)values, Load(&kByPosition.factors[pattern][i]));
    return (__m128i)((shifted + 1) >> 1);
  };
  QuantisedBlock quantised;
  quantised.coded = 0;
  for (int i = 0; i < 64; i += 16) {
    const __m128i bytes = _mm_packus_epi16(amplitudes(i), amplitudes(i + 8));
    _mm_store_si128(reinterpret_cast<__m128i*>(&quantised.amplitudes[i]), bytes);
    const int zeros = _mm_movemask_epi8(_mm_cmpeq_epi8(bytes, _mm_setzero_si128()));
    // The cast drops the upper half of the complement, whose ones would otherwise mark later
    // positions as coded.
    quantised.coded |= u64{static_cast<u16>(~zeros)} << i;
  }
  return quantised;
}

}  // namespace dv
