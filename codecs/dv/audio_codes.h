#pragma once

#include <algorithm>
#include <bit>

#include "support/types.h"

// How sound samples are stored. In both forms the lowest value marks a sample as missing, so sound
// never gets it.
namespace dv {

inline constexpr i16 kMissingSixteenBits = -32768;
inline constexpr int kMissingTwelveBits = 0x800;

constexpr i16 SixteenBitCode(i16 sample) { return sample + (sample == kMissingSixteenBits); }

// Steps double in width with every doubling of the amplitude above 511. Negative samples and their
// codes are the ones' complements of the others.
constexpr int TwelveBitCode(i16 sample) {
  const int sign = sample >> 15, magnitude = sample ^ sign;
  const int shift = static_cast<int>(std::bit_width(static_cast<unsigned>(magnitude | 511))) - 9;
  return std::max((256 * shift + (magnitude >> shift)) ^ sign, 1 - kMissingTwelveBits) & 0xFFF;
}

constexpr int SampleOfTwelveBits(int code) {
  if (code >= 0x800) return -1 - SampleOfTwelveBits(0xFFF - code);
  const int range = code >> 8;
  return range < 2 ? code : (256 + (code & 255)) << (range - 1);
}

}  // namespace dv
