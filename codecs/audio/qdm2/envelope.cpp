/*
 * Measures how loud each group of bands is in every eighth of a frame. Measure runs each channel
 * through its own filterbank, LoudnessInSlot reduces the subbands to one loudness for each band,
 * and AmplitudeOfGroup merges bands into the quantised amplitude that a row stores. The
 * filterbanks carry samples over to the next frame, so frames must come in order.
 */
#include "codecs/audio/qdm2/envelope.h"

#include "codecs/audio/qdm2/envelope_tables.h"
#include "codecs/audio/qdm2/quantisers.h"
#include "codecs/audio/qdm2/square_roots.h"

namespace audio::qdm2 {
namespace {

using BandValues = std::array<f32, Filterbank::kBands>;

int GroupCount(const Settings& settings) {
  return kGroupCounts[settings.EnvelopeDetail()][settings.RateClass()];
}

BandValues LoudnessInSlot(const Filterbank::Subbands& subbands, int slot) {
  // A frame's 128 time steps give 16 to a slot. If all samples are 1, the loudness is the root of
  // 16 / 4, which is 2: twice the root mean square.
  const std::size_t length = subbands.size() / Envelope::kSlots;
  BandValues loudness{};
  for (const BandValues& samples : std::span(subbands).subspan(slot * length, length))
    for (int band = 0; band < Filterbank::kBands; ++band)
      loudness[band] += samples[band] * samples[band] / 4;
  TakeSquareRoots(loudness);
  return loudness;
}

// A weighted mean of amplitudes. Bands that the sound does not reach count as the others' mean.
u8 AmplitudeOfGroup(const BandValues& loudness, const Settings& settings, int group) {
  const int reached = (Filterbank::kBands / 4) << settings.RateClass();
  const auto& [firstBand, weights] = kBandGroups[settings.EnvelopeDetail()][group];
  f32 sum = 0, inside = 0, outside = 0;
  for (int i = 0; weights[i] != 0; ++i) {
    const int band = firstBand + i;
    (band < reached ? inside : outside) += weights[i];
    if (band < reached) sum += weights[i] * static_cast<f32>(QuantiseAmplitude(loudness[band]));
  }
  // The mean is taken over quantised amplitudes, not linear ones. With weights of 0.5 inside and
  // 0.5 outside and an amplitude of 20 inside, sum is 10 and the mean 10 * 1 / 0.5 = 20. At least
  // one band of the group must be reached, or inside is zero.
  const int mean = static_cast<int>(sum * (inside + outside) / inside + 0.5f);
  return static_cast<u8>(QuantiseAmplitude(ValueOfAmplitude(mean) * NoiseShare(group)));
}

}  // namespace

Envelope::Envelope(const Settings& settings) : count_(GroupCount(settings) * settings.channels) {}

EnvelopeMeter::EnvelopeMeter(const Settings& settings)
    : settings_(settings), filterbanks_(settings.channels) {}

Envelope EnvelopeMeter::Measure(SampleWindow& window) {
  const int start = 1 - settings_.StepSamples() / 8;
  Envelope envelope(settings_);
  for (int channel = 0; channel < settings_.channels; ++channel) {
    filterbanks_[channel].Analyse(window.Samples(channel, start, settings_.FrameSamples()),
                                  subbands_);
    // The slots must be read before the next channel, whose analysis overwrites subbands_. With
    // two channels, group 3 of channel 1 goes to row 3 * 2 + 1 = 7.
    for (int slot = 0; slot < Envelope::kSlots; ++slot) {
      const BandValues loudness = LoudnessInSlot(subbands_, slot);
      for (int group = 0; group < GroupCount(settings_); ++group)
        envelope.Rows()[group * settings_.channels + channel][slot] =
            AmplitudeOfGroup(loudness, settings_, group);
    }
  }
  return envelope;
}

}  // namespace audio::qdm2
