#pragma once

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

#include "support/types.h"

// For tests and benchmarks: sines of one channel, and how far other sound is from them.

inline std::vector<f64> Tone(f64 hertz, f64 rate, std::size_t frames, f64 amplitude = 0.5) {
  std::vector<f64> tone(frames);
  for (std::size_t i = 0; i < frames; ++i)
    tone[i] = amplitude * std::sin(2 * std::numbers::pi * hertz * static_cast<f64>(i) / rate);
  return tone;
}

// The largest difference, without so many samples at either end, where filters ring.
inline f64 LargestDifference(std::span<const f64> a, std::span<const f64> b, std::size_t margin) {
  if (a.size() != b.size() || a.size() <= 2 * margin) return INFINITY;
  f64 largest = 0;
  for (std::size_t i = margin; i < a.size() - margin; ++i)
    largest = std::max(largest, std::abs(a[i] - b[i]));
  return largest;
}
