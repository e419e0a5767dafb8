#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "codecs/audio/qdm2/tones.h"
#include "codecs/audio/real_fft.h"

namespace audio::qdm2 {

// What one channel holds in one place, seen as tones. The difference of two neighbouring bins is
// the transform under a sine window, halfway between them: peak k, from 1 to bins - 2.
class PeakSpectrum {
 public:
  explicit PeakSpectrum(int mostBins);

  void Analyse(std::span<const f32> samples, RealFft& fft);

  f32 Magnitude(int k) const { return magnitudes_[k]; }
  int Phase(int k) const;

  // Whether a peak is higher than a multiple of the mean of those around it.
  bool Exceeds(int k, f32 multiple) const {
    constexpr int kLeastWidth = 7;
    const int reach = k / 6 + 2, from = std::max(k - reach, 1), to = std::min(k + reach, bins_ - 1);
    const auto width = static_cast<f32>(std::max(to - from, kLeastWidth));
    return magnitudes_[k] * width > multiple * static_cast<f32>(sumsBelow_[to] - sumsBelow_[from]);
  }

  // Whether the sound of a peak is spread over the place as that of a tone is.
  bool HasShapeOfTone(int k) const;

 private:
  int bins_ = 0;
  std::vector<f32> re_, im_, magnitudes_;
  std::vector<f64> sumsBelow_;  // wide, or one high peak would swallow all low ones behind it
};

}  // namespace audio::qdm2
