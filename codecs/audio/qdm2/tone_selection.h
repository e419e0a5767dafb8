#pragma once

#include <array>
#include <vector>

#include "codecs/audio/qdm2/ranking.h"
#include "codecs/audio/qdm2/short_block_map.h"
#include "codecs/audio/qdm2/tone_synthesis.h"

namespace audio::qdm2 {

struct RankedTone {
  static constexpr u16 kUnranked = 0xFFFF;

  Place place;
  Tone tone;
  // Of its voices among all that are selected; 0 would be missed most.
  std::array<u16, kMostChannels> ranks{kUnranked, kUnranked};
};

// The tones that a packet has probably room for, by level, time and frequency.
struct SelectedTones {
  std::span<const RankedTone> tones;
  int voices = 0;  // their ranks are those below this number
};

class ToneSelection {
 public:
  explicit ToneSelection(const Settings& settings);

  // Marginal voices that are not selected are given back to the sound, to be sent as noise. The
  // answer is good until the next call.
  SelectedTones Select(const FrameTones& found, const ShortBlockMap& map, ToneSynthesis& giveBack);

 private:
  void Score(const FrameTones& found, const ShortBlockMap& map);
  void GiveBackMarginal(ToneSynthesis& giveBack) const;

  int mostVoices_;
  std::vector<RankedTone> tones_;
  Ranking ranking_;
};

}  // namespace audio::qdm2
