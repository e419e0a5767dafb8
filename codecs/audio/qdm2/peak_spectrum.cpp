/*
 * Turns the samples of one place into peaks with a magnitude, a phase and a test of shape. Analyse
 * must come first, since the other methods read the bins and sums that it leaves, and the next
 * call overwrites them. The samples may number at most twice the bins given to the constructor.
 */
#include "codecs/audio/qdm2/peak_spectrum.h"

#include "codecs/audio/qdm2/quantisers.h"
#include "codecs/audio/qdm2/square_roots.h"
#include "codecs/audio/qdm2/tone_tables.h"

namespace audio::qdm2 {

PeakSpectrum::PeakSpectrum(int mostBins)
    : re_(mostBins), im_(mostBins), magnitudes_(mostBins), sumsBelow_(mostBins) {}

void PeakSpectrum::Analyse(std::span<const f32> samples, RealFft& fft) {
  bins_ = static_cast<int>(samples.size() / 2);
  fft.Forward(samples, {re_.data(), im_.data()});
  for (int k = 1; k < bins_ - 1; ++k) {
    const f32 re = re_[k] - re_[k + 1], im = im_[k] - im_[k + 1];
    magnitudes_[k] = re * re + im * im;
  }
  TakeSquareRoots(std::span(magnitudes_).first(bins_));
  f64 sum = 0;
  // Entry k + 1 holds the sum up to and including peak k, and entry 1 stays zero. Magnitudes 3, 5,
  // 2 from peak 1 on give 3, 8, 10 in entries 2 to 4, so peaks 2 and 3 sum to 10 - 3 = 7.
  for (int k = 1; k < bins_ - 1; ++k) sumsBelow_[k + 1] = sum += magnitudes_[k];
}

int PeakSpectrum::Phase(int k) const {
  return QuantisePhase(re_[k] - re_[k + 1], im_[k] - im_[k + 1]);
}

bool PeakSpectrum::HasShapeOfTone(int k) const {
  std::array<f32, kShapeLanes> re{}, im{};
  for (int tap = 0; tap < kShapeTaps; ++tap) {
    // Near the ends of the spectrum the clamp uses the outermost bin more than once rather than
    // reading past it.
    const int bin = std::clamp(k - (kShapeTaps / 2 - 1) + tap, 1, bins_ - 2);
    const ShapeTap& weights = kShapeFilters[tap];
    for (int i = 0; i < kShapeLanes; ++i) {
      re[i] += weights.re[i] * re_[bin] - weights.im[i] * im_[bin];
      im[i] += weights.re[i] * im_[bin] + weights.im[i] * re_[bin];
    }
  }
  const auto energy = [&](int i) { return re[i] * re[i] + im[i] * im[i]; };
  // In amplitude, neither outer part may exceed twice the middle, nor the middle three times the
  // weaker outer part. Energies of 3, 1 and 0.5 pass, as 3 <= 4 and 1 <= 4.5.
  const f32 middle = energy(1);
  return std::max(energy(0), energy(2)) <= 4 * middle &&
         middle <= 9 * std::min(energy(0), energy(2));
}

}  // namespace audio::qdm2
