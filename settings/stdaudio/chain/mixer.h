#pragma once

#include "host/audio_mixer_calls.h"
#include "host/owned_instance.h"
#include "settings/stdaudio/model/settings.h"

namespace stdaudio {

// The host's matrix mixer between two canonical formats, with the buffers of its input.
class Mixer {
 public:
  Mixer() = default;
  Mixer(const Mixer&) = delete;  // the host has its address

  AudioStatus Open(Side input, Side output, bool debug);
  Instance Get() const { return mixer_.Get(); }
  explicit operator bool() const { return Get() != 0; }

  // Room for the next input; frames may become fewer. Whoever fills it may also point it elsewhere.
  SoundBufferList& InputFor(u32& frames);
  AudioStatus Render(u32 frames, SoundBufferList* output);
  // From the next sound on each mixes by the layouts of the other. Both have the same formats.
  void SwapLayouts(Mixer& other);

 private:
  template <class T>
  AudioStatus Set(MixerProperty property, MixerScope scope, const T& value) {
    return CallAudioMixerSetProperty(Get(), property, scope, 0, &value, sizeof value);
  }
  AudioStatus SetLevel(u32 input, u32 output, f32 level);
  AudioStatus OpenAllChannels();
  AudioStatus SetLevels();
  AudioStatus Initialize(u32 sliceFrames);
  static AudioStatus GiveInput(void* self, u32*, const AudioTimeStamp*, u32, u32,
                               SoundBufferList* data);

  OwnedInstance mixer_;
  Side input_, output_;
  bool debug_ = false;
  u32 sliceFrames_ = 0;
  // Most instances only answer questions, so the levels of 128 inputs wait for the first sound.
  bool hasLevels_ = false;
  u64 framesRendered_ = 0;

  std::vector<f32> samples_;           // channel after channel
  std::vector<SoundBufferList> list_;  // room for one list with a buffer for each
};

}  // namespace stdaudio
