#pragma once

#include <array>
#include <cmath>
#include <complex>
#include <numbers>

#include "support/types.h"

namespace audio::qdm2 {

// All angles of tones and their swelling are whole 64ths of a turn.
constexpr int kTurn = 64;

inline const auto kPhasors = [] {
  std::array<std::complex<f32>, kTurn> phasors;
  for (int i = 0; i < kTurn; ++i) phasors[i] = std::polar(1.0, 2 * std::numbers::pi * i / kTurn);
  return phasors;
}();

inline std::complex<f32> Phasor(int angle) { return kPhasors[angle & (kTurn - 1)]; }

// sin^2(pi i / 2^order), for orders up to 6: how a tone swells and fades.
inline f32 Swell(int i, int order) { return (1 - Phasor(i * (kTurn >> order)).real()) / 2; }

}  // namespace audio::qdm2
