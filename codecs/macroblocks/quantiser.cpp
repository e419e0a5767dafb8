/*
 * Turns transform coefficients into levels and, in the same step, into the coefficients that a
 * decoder will restore from them. The work goes to AVX2 or plain code by CPU level, and the intra
 * mean is handled around both. Two helpers choose quantisers, one from a quality setting and one
 * from the size of the coefficients.
 */
#include "codecs/macroblocks/quantiser.h"

#include <algorithm>
#include <cstdlib>

#include "codecs/zigzag.h"
#include "support/cpu.h"

namespace macroblocks {
namespace {

void QuantisePlain(QuantisedBlock& block, int quantiser) {
  const int offset = LevelOffset(quantiser);
  block.nonZero = 0;
  for (int k = 0; k < 64; ++k) {
    i16& coefficient = block.coefficients[kZigzag[k]];
    const int sign = coefficient < 0 ? -1 : 1;
    // At quantiser 5 the offset is 5, so -50 becomes level -(45 / 10) = -4 and is restored as -(40
    // + 5) = -45. Magnitudes below the offset end at 0.
    const int level =
        std::clamp((std::abs(coefficient) - offset) / (2 * quantiser), 0, kLargestLevel);
    block.levels[k] = static_cast<i8>(sign * level);
    block.nonZero |= u64{level != 0} << k;
    coefficient = static_cast<i16>(level == 0 ? 0 : sign * (2 * quantiser * level + offset));
  }
}

constexpr auto kAllButFirst = [] {
  std::array<i16, 64> mask;
  mask.fill(-1);
  mask[0] = 0;
  return mask;
}();

}  // namespace

int QuantiserOfQuality(u32 quality) {
  constexpr u32 kNormal = 512, kBest = 1024;
  const u32 held = std::min(quality, kBest);
  // Adding 256 rounds to the nearest: quality 256 gives 31 - 6144 / 512 = 19. Both branches meet
  // in 8 at 512.
  return static_cast<int>(held < kNormal ? 31 - (held * 23 + 256) / 512
                                         : 8 - ((held - kNormal) * 7 + 256) / 512);
}

void Quantise(QuantisedBlock& block, int quantiser, bool intra) {
  // Has to be taken first, since quantising overwrites the coefficients in place.
  const int mean = std::clamp((block.coefficients[0] + 4) >> 3, 1, 254);
  if (CpuLevel() >= Cpu::kAvx2)
    QuantiseAvx2(block, quantiser);
  else
    QuantisePlain(block, quantiser);
  if (!intra) return;
  block.levels[0] = 0;
  block.nonZero &= ~u64{1};
  block.coefficients[0] = static_cast<i16>(8 * mean);
}

int FinestFittingQuantiser(const Block& coefficients, bool intra) {
  // A loop over all 64 becomes vector code, one over 63 does not.
  i16 largest = 0;
  for (int i = 0; i < 64; ++i) {
    const i16 value = coefficients[i] & kAllButFirst[i];
    largest = std::max(largest, std::max(value, static_cast<i16>(-value)));
  }
  const int magnitude = intra ? largest : std::max<int>(largest, std::abs(coefficients[0]));

  // A magnitude of 2048 is still cut at 7, as 2041 >= 14 x 128 = 1792, but fits at 8, as 2041 <
  // 2048.
  int quantiser = kFinestQuantiser;
  while (magnitude - LevelOffset(quantiser) >= 2 * quantiser * (kLargestLevel + 1)) ++quantiser;
  return quantiser;
}

}  // namespace macroblocks
