#pragma once

#include "codecs/audio/sound_component.h"

// A decoder for tests of what becomes of its complaints. It passes 16-bit stereo on, but answers
// kEndOfData, which callers might take for the end of the sound, when its turn comes.
class ComplainingDecoder final : public audio::SoundComponent {
 public:
  static constexpr FourCC kFormat = 'test';
  // How many requests for sound are left, with that complaint; it never comes from 0.
  static inline int requestsLeft = 0;

  static void Register() {
    const ComponentSpec spec{'sdec', kFormat, 'mine', 0, 0};
    HostComponentRegister(&spec, audio::DispatchSoundConverter<ComplainingDecoder>, 1, nullptr,
                          nullptr, nullptr);
  }

  ComponentResult GetSourceData(SoundBufferRecord** record) override {
    if (requestsLeft > 0 && --requestsLeft == 0) return kEndOfData;
    if (const ComponentResult result = PullSource()) return result;
    const u32 frames = held->buffer ? held->sampleCount : 0;
    return HandOut(const_cast<u8*>(TakeHeldFrames(frames, 4).data()), frames, record);
  }
  ComponentResult SetOutput(const SoundBufferRecord& requested, SoundBufferRecord**) override {
    return Accept(requested);
  }
  ComponentResult GetInfo(FourCC type, void* value) override {
    if (type != 'cmfa') return kSoundInfoUnknown;
    *static_cast<PacketFormatInfo*>(value) = {sizeof(PacketFormatInfo), kFormat, -1, 1, 2, 4, 2, 0};
    return kSuccess;
  }
};
