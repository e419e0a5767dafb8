/*
 * Splits a frame into 32 bands at 128 time steps. Analyse keeps the last 480 samples in front of
 * the new frame, FoldedSums windows 512 samples and folds them to 32 terms, and Modulate turns
 * these into one value for each band. Calls must follow the order of the sound, as each leaves its
 * tail for the next.
 */
#include "codecs/audio/qdm2/filterbank.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "codecs/audio/qdm2/envelope_tables.h"
#include "support/avx2.h"

namespace audio::qdm2 {
namespace {

constexpr int kBands = Filterbank::kBands;
constexpr int kTaps = 512, kPeriod = 2 * kBands;
using Bands = std::array<f32, kBands>;

struct Coefficients {
  std::array<f32, kTaps> window;  // the standard's C, from the oldest sample to the newest
  std::array<Bands, kBands> cosines;

  Coefficients() {
    // The table is read only up to index 256 and mirrored beyond it, so tap 300 uses entry 212.
    // Every second block of 64 taps changes sign.
    for (int i = 0; i < kTaps; ++i) {
      const f32 value = static_cast<f32>(kLowPass[std::min(i, kTaps - i)]) / kLowPassOne;
      window[kTaps - 1 - i] = i / kPeriod % 2 ? -value : value;
    }
    for (int n = 0; n < kBands; ++n)
      for (int band = 0; band < kBands; ++band)
        cosines[n][band] =
            static_cast<f32>(std::cos((2 * band + 1) * n * std::numbers::pi / kPeriod));
  }
};

// The standard multiplies 64 partial sums Y[k] by cos((2 band + 1)(k - 16) pi / 64). The cosine's
// symmetries leave 32 terms, with n in place of k - 16.
Bands FoldedSums(const f32* samples, const Coefficients& coefficients) {
  std::array<f32, kPeriod> sums{};
  for (int first = 0; first < kTaps; first += kPeriod)
    for (int i = 0; i < kPeriod; ++i)
      sums[i] += coefficients.window[first + i] * samples[first + i];
  // The sums run from the oldest sample to the newest but Y from the newest, so Y[0] is sums[63].
  const auto y = [&](int k) { return sums[kPeriod - 1 - k]; };
  Bands folded;
  folded[0] = y(16);
  for (int n = 1; n <= 16; ++n) folded[n] = y(16 + n) + y(16 - n);
  // From here on 16 - n is negative. Y[80 - n] has the cosine of n with the opposite sign, hence
  // the minus. Y[48] is left out, because its cosine is zero in all bands.
  for (int n = 17; n < kBands; ++n) folded[n] = y(16 + n) - y(80 - n);
  return folded;
}

Bands Modulate(const Bands& folded, const Coefficients& coefficients) {
  Bands bands{};
  for (int n = 0; n < kBands; ++n)
    for (int band = 0; band < kBands; ++band)
      bands[band] += folded[n] * coefficients.cosines[n][band];
  return bands;
}

}  // namespace

void Filterbank::Analyse(std::span<const f32> frame, Subbands& subbands) {
  static const Coefficients shared;
  std::fill(std::shift_left(samples_.begin(), samples_.end(), kFrameSamples), samples_.end(), 0.0f);
  // The frame's size must divide 4096. One of 1024 samples lands on every fourth place, among the
  // zeros filled in above; these cut the level to a quarter, which the factor of 4 restores.
  const std::size_t stretch = kFrameSamples / frame.size();
  for (std::size_t i = 0; i < frame.size(); ++i)
    samples_[kHistory + i * stretch] = frame[i] * static_cast<f32>(stretch);

  const auto filter = [](const f32* samples, const Coefficients* coefficients, Subbands* out) {
    for (std::size_t time = 0; time < out->size(); ++time)
      (*out)[time] = Modulate(FoldedSums(samples + time * kBands, *coefficients), *coefficients);
  };
  RunVectorized(filter, samples_.data(), &shared, &subbands);
}

}  // namespace audio::qdm2
