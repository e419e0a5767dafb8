#include "codecs/audio/qdm2/encoder.h"

#include <utility>

namespace audio::qdm2 {

Encoder::Encoder(const Settings& settings)
    : settings_(settings),
      window_(settings),
      map_(settings),
      search_(settings),
      synthesis_(settings),
      selection_(settings),
      meter_(settings) {}

void Encoder::WriteNextPacket(std::span<u8> packet) {
  map_.Update(window_);
  TakeOutTones();
  const SelectedTones selected = selection_.Select(tones_, map_, synthesis_);
  synthesis_.MixInto(window_);
  Fit(meter_.Measure(window_), selected, settings_, payloads_);
  WritePacket(payloads_, settings_, packet);

  window_.DropFrame();
  map_.DropFrame();
  std::swap(tones_, nextTones_);
  nextTones_.Clear();
}

// Of each level first the places that lie end to end, then those across their joints. The places at
// the start of the frame were searched with the frame before.
void Encoder::TakeOutTones() {
  for (int level = kLevels - 1; level >= 0; --level) {
    const int length = 2 << level;
    for (const int first : {length, length / 2})
      for (int start = first; start <= kFrameSteps; start += length) TakeOutTones({level, start});
  }
}

void Encoder::TakeOutTones(Place place) {
  std::vector<Tone>& tones =
      place.start < kFrameSteps ? tones_.At(place) : nextTones_.At({place.level, 0});
  search_.Find(window_, place, map_.Growth(place), tones);
  for (const Tone& tone : tones)
    for (int channel = 0; channel < settings_.channels; ++channel)
      if (tone.voices[channel].kind != Voice::kAbsent)
        synthesis_.Subtract(place, tone.frequency, channel, tone.voices[channel]);
  synthesis_.MixInto(window_);
}

}  // namespace audio::qdm2
