#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "support/types.h"

namespace audio::qdm2 {

// Amplitudes go in half octaves: 4 + m stands for those from 2^(m/2) to 2^((m+1)/2).
constexpr int kAmplitudeOfOne = 4;

inline int QuantiseAmplitude(f32 value) {
  constexpr u32 kOne = std::bit_cast<u32>(1.0f), kRootOfTwo = std::bit_cast<u32>(1.4142135f);
  constexpr u32 kMantissaBits = 23, kMantissa = (1 << kMantissaBits) - 1;
  const u32 bits = std::bit_cast<u32>(value);
  const int octave = static_cast<i32>(bits - kOne) >> kMantissaBits;
  const bool isInUpperHalf = (bits & kMantissa) >= (kRootOfTwo & kMantissa);
  return std::max(kAmplitudeOfOne + 2 * octave + isInUpperHalf, 0);
}

// What a decoder makes of an amplitude.
inline f32 ValueOfAmplitude(int amplitude) {
  static constexpr auto kValues = [] {
    std::array<f32, 64> values{0.1767767f, 0.4267765f, 0.6035535f, 0.8535535f, 1.2071068f};
    for (int i = 5; i <= 46; ++i)
      values[i] = static_cast<f32>(i64{i % 2 ? 431 : 304} << i / 2) / 1024;
    return values;
  }();
  return kValues[amplitude % kValues.size()];
}

// Phases go in eighths of a turn.
constexpr int kPhases = 8;

// The nearest eighth to the angle of re + i im.
inline int QuantisePhase(f32 re, f32 im) {
  constexpr f32 kTanOfSixteenth = 0.41421356f;
  const f32 x = std::abs(re), y = std::abs(im);
  const int inQuadrant = (y > kTanOfSixteenth * x) + (x < kTanOfSixteenth * y);
  const int inUpperHalf = re < 0 ? kPhases / 2 - inQuadrant : inQuadrant;
  return (im < 0 ? kPhases - inUpperHalf : inUpperHalf) & (kPhases - 1);
}

}  // namespace audio::qdm2
