#include "standin/sound/chain/sinc_filter.h"

#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>

#include "support/avx2.h"

namespace {

// By Kaiser's formulas: 90 dB need a beta of 9, and 96 taps then fall within 0.06 of the rate.
constexpr f64 kBeta = 9;
constexpr f64 kHalfWidth = 48;  // in frames of the lower rate
constexpr f64 kCutoff = 0.47;   // of the lower rate: the middle of that fall

// Straight lines between so many rows a frame miss by less than the filter lets through.
constexpr f64 kMostRows = 512;

constexpr std::size_t kLanes = 16;

// The modified Bessel function of order 0, by its series.
f64 Bessel0(f64 x) {
  f64 sum = 1, term = 1;
  for (int k = 1; term > sum * 1e-9; ++k) sum += term *= x * x / (4 * k * k);
  return sum;
}

// Up to a factor; the distance is in frames of the lower rate.
f64 Weight(f64 distance) {
  const f64 outward = distance / kHalfWidth, angle = 2 * std::numbers::pi * kCutoff * distance;
  if (std::abs(outward) >= 1) return 0;
  return (angle == 0 ? 1 : std::sin(angle) / angle) *
         Bessel0(kBeta * std::sqrt(1 - outward * outward));
}

// The lanes are summed in one order on every processor, so that all give the same sound.
f32 WeightedSum(const f32* frames, const f32* weights, std::size_t taps) {
  using Eight = f32 __attribute__((vector_size(32)));
  const auto loop = [](const f32* a, const f32* b, std::size_t count, f32* result) {
    Eight sums[2] = {};
    for (std::size_t i = 0; i < count; i += kLanes)
      for (std::size_t half = 0; half < 2; ++half) {
        Eight x, y;
        std::memcpy(&x, a + i + 8 * half, sizeof x);
        std::memcpy(&y, b + i + 8 * half, sizeof y);
        sums[half] += x * y;
      }
    const Eight s = sums[0] + sums[1];
    *result = ((s[0] + s[4]) + (s[2] + s[6])) + ((s[1] + s[5]) + (s[3] + s[7]));
  };
  f32 sum;
  RunVectorized(loop, frames, weights, taps, &sum);
  return sum;
}

}  // namespace

std::size_t SincFilter::TapsFor(f64 step) {
  return static_cast<std::size_t>(std::ceil(2 * kHalfWidth * std::max(step, 1.0) / kLanes)) *
         kLanes;
}

SincFilter::SincFilter(f64 step, u64 places) : taps_(TapsFor(step)) {
  const f64 stretch = std::max(step, 1.0);
  const f64 rows = std::min(static_cast<f64>(places), std::ceil(kMostRows / stretch));
  rowsPerPlace_ = rows / static_cast<f64>(places);

  std::vector<f64> weights(taps_);
  for (f64 row = 0; row <= rows; ++row) {
    const f64 centre = static_cast<f64>(Reach() - 1) + row / rows;
    for (std::size_t i = 0; i < taps_; ++i)
      weights[i] = Weight((static_cast<f64>(i) - centre) / stretch);
    const f64 sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    for (const f64 weight : weights) rows_.push_back(static_cast<f32>(weight / sum));
  }
}

f32 SincFilter::At(const f32* frames, u64 place) const {
  const f64 exactRow = static_cast<f64>(static_cast<i64>(place)) * rowsPerPlace_;
  const int row = static_cast<int>(exactRow);
  const f32* const weights = &rows_[row * taps_];
  const f32 before = WeightedSum(frames, weights, taps_);
  if (exactRow == row) return before;
  const f32 behind = WeightedSum(frames, weights + taps_, taps_);
  return before + static_cast<f32>(exactRow - row) * (behind - before);
}
