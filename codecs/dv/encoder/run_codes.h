#pragma once

#include <algorithm>

#include "codecs/dv/code_table.h"

// What to write for every pair of a run of zeros and the amplitude that ends it.
namespace dv {

inline constexpr int kLongestRun = 62;
// Larger amplitudes are all written alike, with their number in the code.
inline constexpr int kFirstEscapedAmplitude = 23;

struct RunCodes {
  // The sign bit is the lowest of the code, the amplitude of an escaped one lies above it; both are
  // left 0.
  u32 bits[kLongestRun + 1][kFirstEscapedAmplitude + 1];
  u8 length[kLongestRun + 1][kFirstEscapedAmplitude + 1];
};

namespace detail {

struct BitString {
  u32 bits = 0;
  int length = 0;

  constexpr BitString Then(u32 more, int count) const {
    return {bits << count | more, length + count};
  }
};

constexpr BitString Find(int run, int amplitude) {
  for (const Code& code : kCodes)
    if (code.run == run && code.amplitude == amplitude && (run | amplitude) != 0)
      return {code.bits, code.length};
  return {};
}

constexpr BitString Zeros(int run) {
  if (run == 0) return {};
  const BitString listed = Find(run, 0);
  if (listed.length != 0) return listed;
  return BitString{kZerosEscape.bits, kZerosEscape.length}.Then(run - 1, kZerosEscapeBits);
}

constexpr RunCodes BuildRunCodes() {
  RunCodes codes{};
  for (int run = 0; run <= kLongestRun; ++run)
    for (int amplitude = 1; amplitude <= kFirstEscapedAmplitude; ++amplitude) {
      BitString code = Find(run, amplitude);
      if (code.length == 0) {
        code = Zeros(run);
        if (amplitude < kFirstEscapedAmplitude) {
          const BitString alone = Find(0, amplitude);
          code = code.Then(alone.bits, alone.length);
        } else {
          code = code.Then(kAmplitudeEscape.bits, kAmplitudeEscape.length)
                     .Then(0, kAmplitudeEscapeBits);
        }
      }
      code = code.Then(0, 1);
      codes.bits[run][amplitude] = code.bits;
      codes.length[run][amplitude] = static_cast<u8>(code.length);
    }
  return codes;
}

}  // namespace detail

inline constexpr RunCodes kRunCodes = detail::BuildRunCodes();

constexpr int CodeLength(int run, int amplitude) {
  return kRunCodes.length[run][std::min(amplitude, kFirstEscapedAmplitude)];
}

constexpr u32 CodeBits(int run, int amplitude, bool negative) {
  if (amplitude < kFirstEscapedAmplitude) return kRunCodes.bits[run][amplitude] | negative;
  return kRunCodes.bits[run][kFirstEscapedAmplitude] | static_cast<u32>(amplitude << 1 | negative);
}

}  // namespace dv
