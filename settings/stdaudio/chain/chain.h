#pragma once

#include <array>
#include <optional>

#include "host/owned_keelwork.h"
#include "host/settings_calls.h"
#include "settings/stdaudio/chain/converter.h"
#include "settings/stdaudio/chain/mixer.h"

namespace stdaudio {

struct SoundSource {
  AudioSettingsInputProc proc = nullptr;
  Instance settings = 0;
  void* refCon = nullptr;
};

// The conversion that the settings describe:
//
//   source -> [input converter ->] [mixer ->] output converter
//
// There is a mixer where the number of channels changes, and an input converter where the mixer
// cannot take the source as it is.
class Chain {
 public:
  // Corrects formats and cookies by what the converters answer. Codec settings, where given, hold
  // in place of the output's cookie.
  AudioStatus Open(Settings& settings, KWArray codecSettings);

  AudioStatus Pull(const SoundSource& source, u32* packets, SoundBufferList* output,
                   PacketDescription* descriptions);
  AudioStatus Reset();

  const Converter& Input() const { return input_; }
  const Mixer& Mix() const { return mixer_; }
  const Converter& Output() const { return output_; }
  // The one that reads the source; none where the mixer does.
  const Converter& Decoder() const { return mixer_ ? input_ : output_; }

  AudioStatus ReadOutputFormat(Settings& settings) const;

  // Takes over the layouts and the codecs' settings of another chain between the same formats, and
  // keeps the sound that it holds. False = the other has to replace it.
  bool TakeValuesOf(Chain& other);

 private:
  AudioStatus OpenInput(Settings& settings, StreamFormatRecord& canonical);
  AudioStatus OpenMixer(Settings& settings, StreamFormatRecord& mixed);
  AudioStatus OpenOutput(Settings& settings, const StreamFormatRecord& from, KWArray codecSettings);

  static AudioStatus AskSource(AudioConverter, u32* packets, SoundBufferList* data,
                               PacketDescription** descriptions, void* self);
  static AudioStatus AskMixer(AudioConverter, u32* frames, SoundBufferList* data,
                              PacketDescription** descriptions, void* self);
  AudioStatus MixNext(u32& frames, SoundBufferList* data, PacketDescription** descriptions);

  Converter input_;
  Mixer mixer_;
  Converter output_;
  SoundSource source_;
  AudioStatus owedStatus_ = kSuccess;  // came with frames, and is answered after them
};

// What clients write to the output converter itself, and no settings hold.
class ConverterQualities {
 public:
  explicit ConverterQualities(const Chain& chain);
  void WriteTo(const Chain& chain) const;

 private:
  static constexpr std::array<FourCC, 3> kIds{'srcq', 'cdqu', 'lmrc'};
  std::array<std::optional<u32>, kIds.size()> values_;
};

// Null where the codec has none.
AudioStatus ReadCodecSettings(const Chain& chain, OwnedKW<KWArray>& codecSettings);

}  // namespace stdaudio
