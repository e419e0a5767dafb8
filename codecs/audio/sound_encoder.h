#pragma once

#include <array>

#include "codecs/audio/sound_component.h"

namespace audio {

// The base of the components that turn 8- or 16-bit PCM into packets of a format of their own. They
// tell how their packets are laid out and convert whole ones; this collects them from buffers of
// any size.
class SoundEncoder : public SoundComponent {
 public:
  ComponentResult GetSourceData(SoundBufferRecord** record) override;
  ComponentResult SetOutput(const SoundBufferRecord& requested,
                            SoundBufferRecord** actual) override;
  ComponentResult GetInfo(FourCC type, void* value) override;
  bool IsEncoder() const override { return true; }
  void Reset() override { partialFrames_ = 0; }
  void DropHeld() override {
    SoundComponent::DropHeld();
    sourceError_ = 0;
  }

 protected:
  // Sample sizes are those that can be converted: 8, 16 or 8 | 16.
  SoundEncoder(const PacketFormatInfo& packet, u32 framesPerCall, u16 sampleSizes);

  // PCM has as many channels and bits a sample as the output record says. Samples of 8 bits have
  // 128 as silence, those of 16 bits are in native order.
  virtual void Encode(std::span<const u8> pcm, std::span<u8> packets) = 0;

 private:
  ComponentResult SetUp();
  std::span<const u8> TakeFrames(u32 frames);
  std::span<const u8> InNativeForm(std::span<const u8> pcm);
  std::span<u8> RoomAfter(u32 frames);

  PacketFormatInfo packet_;
  const u32 framesPerCall_;
  const u16 sampleSizes_;

  SoundBufferRecord sound_{};  // what it is set up for
  u32 frameBytes_ = 0;         // of that sound

  ComponentResult sourceError_ = 0;  // for the next call, when this one had packets to hand out
  u32 partialFrames_ = 0;
  std::array<u8, 4096> native_;        // samples that came in another form
  std::array<u8, 256> partialPacket_;  // up to 64 frames of two 16-bit channels
  std::array<u8, 16384> packets_;      // up to 1024 frames of two 64-bit channels
};

}  // namespace audio
