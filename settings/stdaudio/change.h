#pragma once

#include <functional>

#include "settings/stdaudio/instance.h"

namespace stdaudio {

// One call that changes settings. It works on a copy of them, and builds a new chain where the copy
// needs one. Both replace the instance's only when all has succeeded; then the listeners hear.
class Change {
 public:
  static ComponentResult Apply(Audio& audio, const std::function<AudioStatus(Change&)>& edit);

  Settings settings;
  FourCC alsoChanged = 0;  // a property whose value is not in the settings

  // The new chain, else the standing one.
  const Chain& CurrentChain() const { return *chain_; }

  // Builds the chain for the settings, corrects them by it and updates their lists. A codec keeps
  // its settings while its format and cookie stay.
  AudioStatus Configure();
  // The same, and what was written to the converter itself stays too. Where the formats come out as
  // they were, the standing chain takes over the new values in the end, and so keeps its sound.
  AudioStatus Renew();

  // Changes the rate of the running converter, which keeps the sound that it holds. This touches
  // the standing chain, so it has to be the last step. False = refused, nothing changed.
  bool RetuneTo(f64 rate);

  // After something was written to the output converter. The rate is what it answered as 'ajsr'
  // before that.
  AudioStatus ReadOutputBack(std::optional<f64> rateBefore);

 private:
  explicit Change(const Audio& audio)
      : settings(audio.settings), audio_(audio), chain_(audio.chain) {}

  AudioStatus CompleteOutputFormat();
  AudioStatus SaveCodecSettings(OwnedKW<KWArray>& saved) const;
  void KeepStandingChain();

  const Audio& audio_;
  std::shared_ptr<Chain> chain_;
  bool isRenewal_ = false;
};

}  // namespace stdaudio
