/*
 * Finds the tones in one place of the window. Find analyses each channel, collects the peaks that
 * pass a threshold, takes the highest that are not neighbours, and quantises those. Candidates
 * stay in order of frequency throughout; the ranking refers to them by index and taking one only
 * marks it, which is why the tones come out by frequency. The buffers are made once for the
 * longest transform and reused by each call.
 */
#include "codecs/audio/qdm2/tone_search.h"

#include <algorithm>

#include "codecs/audio/qdm2/quantisers.h"

namespace audio::qdm2 {

// How many times the mean of its surroundings a peak must be. The higher the frequency and the
// longer the tone, the more. The numbers are the encoder's tuning; the format does not fix them.
class ToneSearch::Thresholds {
 public:
  // At level 4 with a growth of 1, the low slope is (4 * 0.2 + 0.8) / 64 = 0.025 and the high one
  // (4 * 0.6 + 0.8) / 64 = 0.05. At level 0 growth has no effect.
  Thresholds(int level, f32 growth)
      : level_(level),
        lowSlope_(Slope(kBase)),
        highSlope_(Slope((growth + 1) * kGrowthWeight + kBase)),
        strongSlope_(2.3f * Slope(2)) {}

  // Level 0 takes whatever is left.
  bool AnyPeakIsTone() const { return level_ == 0; }

  // With those slopes, frequency 320 has pitch 10 and needs 1.75 times the mean, frequency 640 has
  // pitch 20 and needs 2.5.
  f32 ForTone(int frequency) const {
    const f32 pitch = Pitch(frequency);
    return 1.5f + pitch * (pitch <= kLowPitches ? lowSlope_ : highSlope_);
  }
  // At level 4 this is about 4.6 for pitch 20, but below 0 for pitch 5, far under what ForTone
  // asks there.
  f32 ForStrongTone(int frequency) const {
    return 1.5f - 0.8f * static_cast<f32>(level_) + Pitch(frequency) * strongSlope_;
  }

 private:
  static constexpr f32 kBase = 0.2f, kGrowthWeight = 0.2f;
  static constexpr int kLowPitches = 16, kHighestPitch = 48;

  f32 Slope(f32 perLevel) const { return (static_cast<f32>(level_) * perLevel + 0.8f) / 64; }
  // The shift takes out the level, so the same pitch means the same sound at all levels.
  f32 Pitch(int frequency) const {
    return static_cast<f32>(std::min(frequency >> (level_ + 1), kHighestPitch));
  }

  int level_;
  f32 lowSlope_, highSlope_, strongSlope_;
};

// The longest transform has as many bins as a frame has samples.
ToneSearch::ToneSearch(const Settings& settings)
    : settings_(settings),
      fft_(2 * settings.FrameSamples()),
      spectra_(settings.channels, PeakSpectrum(settings.FrameSamples())),
      ranking_(settings.FrameSamples()),
      isBesideTone_(settings.FrameSamples()) {
  candidates_.reserve(settings.FrameSamples());
}

void ToneSearch::Find(SampleWindow& window, Place place, f32 growth, std::vector<Tone>& tones) {
  const int step = settings_.StepSamples(), bins = step << place.level;
  for (int channel = 0; channel < settings_.channels; ++channel)
    spectra_[channel].Analyse(window.Samples(channel, place.start * step, 2 * bins), fft_);
  const Thresholds thresholds(place.level, growth);
  CollectCandidates(bins, thresholds);
  TakeHighest(place, bins);
  for (const Candidate& candidate : candidates_)
    if (candidate.isTaken) tones.push_back(Quantise(candidate, thresholds));
}

void ToneSearch::CollectCandidates(int bins, const Thresholds& thresholds) {
  constexpr f32 kLeastMagnitude = 0.5f, kKeysPerUnit = 128;
  // At the two lower rate classes the top eighth is left out: of 64 bins, the search ends before
  // 56. Starting at 1 and ending before bins - 1 keeps both neighbours of a candidate in range for
  // TakeHighest.
  const int end = settings_.RateClass() < 2 ? bins / 8 * 7 : bins - 1;
  candidates_.clear();
  ranking_.Clear();
  for (int k = 1; k < end; ++k) {
    u8 channels = 0;
    f32 highest = 0;
    for (int channel = 0; channel < settings_.channels; ++channel) {
      const PeakSpectrum& spectrum = spectra_[channel];
      highest = std::max(highest, spectrum.Magnitude(k));
      if (spectrum.Magnitude(k) < kLeastMagnitude) continue;
      if (thresholds.AnyPeakIsTone() || spectrum.Exceeds(k, thresholds.ForTone(k)))
        channels |= 1 << channel;
    }
    if (channels == 0) continue;
    // The loudest channel decides the rank. The index is the place that the candidate gets in the
    // next line.
    ranking_.Add(static_cast<u32>(highest * kKeysPerUnit), static_cast<u32>(candidates_.size()));
    candidates_.push_back({static_cast<u16>(k), channels, false});
  }
}

void ToneSearch::TakeHighest(Place place, int bins) {
  // These places are searched last: what they leave, no other takes.
  const bool takesAnyShape = place.level == 0 && place.start % 2 == 1;
  std::fill_n(isBesideTone_.begin(), bins, false);
  int taken = 0;
  for (const Ranking::Entry& entry : ranking_.Sorted()) {
    Candidate& candidate = candidates_[entry.index];
    // Neighbours of a taken peak are passed over, but a peak two bins away may still be taken.
    if (isBesideTone_[candidate.frequency]) continue;
    // A candidate without the shape in any channel is dropped before it is marked, so it neither
    // blocks its neighbours nor counts towards the limit.
    if (!takesAnyShape) candidate.channels = ChannelsWithShapeOfTone(candidate);
    if (candidate.channels == 0) continue;
    candidate.isTaken = true;
    isBesideTone_[candidate.frequency - 1] = isBesideTone_[candidate.frequency + 1] = true;
    if (++taken == kMostTonesInPlace) break;
  }
}

u8 ToneSearch::ChannelsWithShapeOfTone(const Candidate& candidate) const {
  u8 channels = 0;
  for (int channel = 0; channel < settings_.channels; ++channel)
    if (candidate.channels >> channel & 1 && spectra_[channel].HasShapeOfTone(candidate.frequency))
      channels |= 1 << channel;
  return channels;
}

Tone ToneSearch::Quantise(const Candidate& candidate, const Thresholds& thresholds) const {
  constexpr int kMostAmplitudeDifference = 5;
  const int k = candidate.frequency;
  Tone tone{candidate.frequency, {}};
  for (int channel = 0; channel < settings_.channels; ++channel) {
    if (!(candidate.channels >> channel & 1)) continue;
    const PeakSpectrum& spectrum = spectra_[channel];
    tone.voices[channel] = {
        spectrum.Exceeds(k, thresholds.ForStrongTone(k)) ? Voice::kStrong : Voice::kMarginal,
        static_cast<u8>(QuantiseAmplitude(spectrum.Magnitude(k))),
        static_cast<u8>(spectrum.Phase(k))};
  }
  auto& [left, right] = tone.voices;
  // Drops the weaker voice if it is more than 5 half octaves below the other: 12 and 7 both stay,
  // 12 and 6 leave only the 12. This bounds the difference that WriteVoices sends.
  if (left.amplitude - right.amplitude > kMostAmplitudeDifference) right = {};
  if (right.amplitude - left.amplitude > kMostAmplitudeDifference) left = {};
  return tone;
}

}  // namespace audio::qdm2
