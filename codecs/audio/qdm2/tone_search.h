#pragma once

#include <vector>

#include "codecs/audio/qdm2/peak_spectrum.h"
#include "codecs/audio/qdm2/ranking.h"
#include "codecs/audio/qdm2/sample_window.h"

namespace audio::qdm2 {

// Finds the tones of one place: the highest peaks that stand out from their surroundings.
class ToneSearch {
 public:
  explicit ToneSearch(const Settings& settings);

  // Appends them by frequency. The more the sound grows in the place, the less long tones suit it.
  void Find(SampleWindow& window, Place place, f32 growth, std::vector<Tone>& tones);

 private:
  class Thresholds;

  struct Candidate {
    u16 frequency;
    u8 channels;  // a bit for each in which it may be a tone
    bool isTaken;
  };

  void CollectCandidates(int bins, const Thresholds& thresholds);
  void TakeHighest(Place place, int bins);
  u8 ChannelsWithShapeOfTone(const Candidate& candidate) const;
  Tone Quantise(const Candidate& candidate, const Thresholds& thresholds) const;

  Settings settings_;
  RealFft fft_;
  std::vector<PeakSpectrum> spectra_;  // by channel
  std::vector<Candidate> candidates_;
  Ranking ranking_;
  std::vector<u8> isBesideTone_;  // by frequency
};

}  // namespace audio::qdm2
