#include "codecs/audio/qdm2/tone_synthesis.h"

#include <algorithm>
#include <bit>

#include "codecs/audio/qdm2/phasors.h"
#include "codecs/audio/qdm2/quantisers.h"
#include "codecs/audio/qdm2/tone_tables.h"

namespace audio::qdm2 {
namespace {

// How a tone is shared among the bins of a short block, from two below its own. Six are used;
// eight fill whole vectors.
using Spread = std::array<f32, 8>;
constexpr int kBinsBelow = 2;
constexpr int kMargin = 8;  // bins on each side of a block

Spread SpreadOf(int level, int frequency) {
  constexpr int kLeakingBins = 60;
  if (level < kFirstLeakingLevel || frequency >> level >= kLeakingBins) return {0, 0, 1, -1};
  const int offset = frequency & ((1 << level) - 1);
  const auto [c0, c1, c2, c3, c4] = kLeakage[level - kFirstLeakingLevel][offset];
  return {-c4, c3 - c0, 1 - c2 - c3, c1 + c4 - 1, c0 - c1, c2};
}

void AddSpread(const Spread& spread, f32 factor, f32* bins) {
  for (std::size_t i = 0; i < spread.size(); ++i) bins[i] += spread[i] * factor;
}

}  // namespace

ToneSynthesis::ToneSynthesis(const Settings& settings)
    : channels_(settings.channels),
      bins_(settings.StepSamples()),
      spectra_(channels_ * kBlocks * 2 * (bins_ + 2 * kMargin)),
      fft_(2 * bins_) {}

HalfSpectrum ToneSynthesis::Block(int channel, int step) {
  const int size = bins_ + 2 * kMargin, first = (channel * kBlocks + step) * 2 * size + kMargin;
  return {&spectra_[first], &spectra_[first + size]};
}

void ToneSynthesis::Add(Place place, int frequency, int channel, Voice voice) {
  const int bin = frequency >> place.level, blocks = place.Steps() - 1;
  const Spread spread = SpreadOf(place.level, frequency);
  const f32 height = ValueOfAmplitude(voice.amplitude) / 2;
  // The tone makes frequency + 1/2 turns in all. A block's own sine window, halfway between two
  // bins, is as far as bin / 2 + 1/4 turns at its middle.
  const int turnPerStep = (2 * frequency + 1) * (kTurn / 2 / place.Steps());
  const int angle = voice.phase * (kTurn / kPhases) - bin * (kTurn / 2) - kTurn / 4;
  for (int i = 1; i <= blocks; ++i) {
    const std::complex<f32> value =
        Phasor(angle + i * turnPerStep) * (height * Swell(i, place.level + 1));
    const HalfSpectrum block = Block(channel, place.start + i - 1);
    AddSpread(spread, value.real(), block.re + bin - kBinsBelow);
    AddSpread(spread, value.imag(), block.im + bin - kBinsBelow);
  }
  drawn_[channel] |= ((u64{1} << blocks) - 1) << place.start;
}

void ToneSynthesis::Subtract(Place place, int frequency, int channel, Voice voice) {
  voice.phase ^= kPhases / 2;
  Add(place, frequency, channel, voice);
}

void ToneSynthesis::MixInto(SampleWindow& window) {
  for (int channel = 0; channel < channels_; ++channel)
    for (u64& drawn = drawn_[channel]; drawn != 0; drawn &= drawn - 1) {
      const int step = std::countr_zero(drawn);
      MixBlock(Block(channel, step), window.Samples(channel, step * bins_, 2 * bins_));
    }
}

// Negative frequencies come back as their mirror images; what spilled over the top is lost.
void ToneSynthesis::MixBlock(HalfSpectrum block, std::span<f32> samples) {
  for (int bin = 0; bin <= kBinsBelow; ++bin) {
    block.re[bin] += block.re[-bin];
    block.im[bin] -= block.im[-bin];
  }
  fft_.AddInverse(block, samples);
  std::fill_n(block.re - kMargin, 2 * (bins_ + 2 * kMargin), 0.0f);
}

}  // namespace audio::qdm2
