#pragma once

#include "export/sound/buffer_list.h"
#include "export/sound/sound_settings.h"
#include "host/audio_mixer_calls.h"
#include "host/owned_instance.h"

namespace exporting {

// How loud each channel of the source is in each channel of the output.
class MixLevels {
 public:
  // As the host mixes their layouts; without those, each channel to the one of its number, or the
  // sum of all to a single one.
  Status Choose(const StreamSound& source, const StreamSound& output);

  u32 Inputs() const { return inputs_; }
  u32 Outputs() const { return outputs_; }
  f32 Level(u32 input, u32 output) const { return levels_[input * outputs_ + output]; }
  bool ChangesNothing() const;

 private:
  u32 inputs_ = 0, outputs_ = 0;
  std::vector<f32> levels_;
};

// The host's matrix mixer, for sound in the canonical format.
class ChannelMixer {
 public:
  ChannelMixer() = default;
  ChannelMixer(const ChannelMixer&) = delete;

  Status Open(f64 sampleRate, const MixLevels& levels);

  const StreamFormatRecord& OutputFormat() const { return output_; }
  u32 MostFrames() const { return mostFrames_; }

  // Points the result at the mix, which is good until the next call.
  Status Mix(SoundBufferList& input, u32 frames, SoundBufferList& result);

 private:
  static AudioStatus Input(void* mixer, u32*, const AudioTimeStamp*, u32, u32,
                           SoundBufferList* list);
  Status SetLevels(const MixLevels& levels) const;

  OwnedInstance mixer_;
  StreamFormatRecord output_{};
  u32 mostFrames_ = 0;
  SoundBufferList* input_ = nullptr;
  BufferList mixed_;
  AudioTimeStamp time_{};
};

}  // namespace exporting
