#pragma once

#include <array>

#include "codecs/audio/sound_component.h"

namespace audio {

// The base of the components that turn packets into 8- or 16-bit PCM. They convert whole packets of
// the layout that they keep in packet_.
class SoundDecoder : public SoundComponent {
 public:
  ComponentResult SetSource(Instance newSource) override {
    return SourceSetRequestOutput(newSource);
  }
  ComponentResult GetSourceData(SoundBufferRecord** record) override;
  ComponentResult SetOutput(const SoundBufferRecord& requested,
                            SoundBufferRecord** actual) override;
  ComponentResult GetInfo(FourCC type, void* value) override;

 protected:
  SoundDecoder(const PacketFormatInfo& packet, u32 mostFrames)
      : packet_(packet), mostFrames_(mostFrames), frameLimit_(mostFrames) {}

  // Whether packets of the held record can be decoded as packet_ says.
  virtual ComponentResult SetUp() = 0;
  // PCM has output.channels channels and samples of output.sampleSize bits.
  virtual void Decode(std::span<const u8> packets, std::span<u8> pcm) = 0;

  PacketFormatInfo packet_;  // answered as 'cmfa'

 private:
  const u32 mostFrames_;  // of one call, unless a single packet has more
  u32 frameLimit_;
  std::array<u8, 16384> pcm_;  // the most that one packet may decode to
};

}  // namespace audio
