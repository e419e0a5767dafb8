/*
 * Chooses the voices that a packet can probably hold. Score lists all tones found and ranks their
 * voices by audibility times amplitude; Select gives ranks to the best, returns unselected
 * marginal voices to the sound, and removes tones that have no selected voice. Tones keep the
 * order in which they were found.
 */
#include "codecs/audio/qdm2/tone_selection.h"

#include <algorithm>

#include "codecs/audio/qdm2/packet.h"
#include "codecs/audio/qdm2/quantisers.h"

namespace audio::qdm2 {
namespace {

constexpr int kMostTones = FrameTones::kPlaces * kMostTonesInPlace;

// From what rows of the envelope and voices cost as a rule.
int MostVoices(const Settings& settings) {
  // With room for 270 bytes, 18 rows and 13 bits for a voice, this gives (2160 - 450) / 13 = 131
  // voices.
  constexpr int kRowBits = 25;
  const int rows = 3 * (settings.EnvelopeDetail() + 1) * settings.channels;
  const int voiceBits = settings.channels == 1 && settings.RateClass() == 2 ? 14 : 13;
  return std::max((8 * PayloadRoom(settings) - rows * kRowBits) / voiceBits, 0);
}

u32 KeyOf(f32 score) {
  // The cap keeps the key within u32; converting a larger float would be undefined.
  constexpr f32 kKeysPerUnit = 512, kMostKey = 1u << 31;
  return static_cast<u32>(std::min(score * kKeysPerUnit, kMostKey));
}

}  // namespace

ToneSelection::ToneSelection(const Settings& settings)
    : mostVoices_(MostVoices(settings)), ranking_(kMostTones * settings.channels) {
  tones_.reserve(kMostTones);
}

SelectedTones ToneSelection::Select(const FrameTones& found, const ShortBlockMap& map,
                                    ToneSynthesis& giveBack) {
  Score(found, map);
  const std::vector<Ranking::Entry>& best = ranking_.Sorted();
  const int voices = std::min(static_cast<int>(best.size()), mostVoices_);
  // An index is twice the tone's plus the channel, as Score made it: 7 is channel 1 of tone 3.
  for (u16 rank = 0; rank < voices; ++rank)
    tones_[best[rank].index / kMostChannels].ranks[best[rank].index % kMostChannels] = rank;
  // Must come before the removal, or the marginal voices of removed tones would be lost to the
  // sound.
  GiveBackMarginal(giveBack);
  std::erase_if(tones_, [&](const RankedTone& t) { return std::ranges::min(t.ranks) >= voices; });
  return {tones_, voices};
}

void ToneSelection::Score(const FrameTones& found, const ShortBlockMap& map) {
  tones_.clear();
  ranking_.Clear();
  for (const auto& [place, tones] : found.Places())
    for (const Tone& tone : tones) {
      const f32 audibility = map.Audibility(place, tone.frequency);
      // Taken before the tone is appended, so the size is the tone's own index.
      const auto first = static_cast<u32>(tones_.size() * kMostChannels);
      for (int channel = 0; channel < kMostChannels; ++channel)
        if (const Voice voice = tone.voices[channel]; voice.kind != Voice::kAbsent)
          ranking_.Add(KeyOf(audibility * ValueOfAmplitude(voice.amplitude)), first + channel);
      tones_.push_back({place, tone});
    }
}

void ToneSelection::GiveBackMarginal(ToneSynthesis& giveBack) const {
  for (const auto& [place, tone, ranks] : tones_)
    for (int channel = 0; channel < kMostChannels; ++channel)
      if (ranks[channel] == RankedTone::kUnranked && tone.voices[channel].kind == Voice::kMarginal)
        giveBack.Add(place, tone.frequency, channel, tone.voices[channel]);
}

}  // namespace audio::qdm2
