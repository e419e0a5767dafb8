#pragma once

#include <functional>

#include "export/sound/channel_mixer.h"

namespace exporting {

// Converts sound of one format: a decoder to floats, the mixer, and an encoder, each pulling from
// the one before. Mixer and decoder are left out where they would change nothing.
class AudioChain {
 public:
  // The source's next sample, which lasts until the next call; empty at the end.
  using Supply = std::function<std::span<const u8>()>;

  struct Packets {
    std::span<const u8> bytes;
    u32 count = 0;
    std::span<const PacketDescription> descriptions;  // where packets vary
  };

  explicit AudioChain(Supply supply) : supply_(std::move(supply)) {}
  // For a source that fills the converter's buffers itself, such as one for each channel.
  AudioChain(AudioConverterInputProc input, void* refCon) : input_(input), inputRefCon_(refCon) {}
  AudioChain(const AudioChain&) = delete;

  // The encoder takes the codec's settings (may be null) or else the output's cookie, and then
  // knows the output's format best: it is written back.
  Status Open(const StreamSound& source, KWObject codecSettings, StreamSound& output);

  // Up to that many packets, good until the next call; none at the end.
  Status Pull(u32 count, Packets& packets);

 private:
  using OwnedConverter = Owned<AudioConverter, HostAudioConverterClose>;

  static AudioStatus SupplySource(AudioConverter, u32* packets, SoundBufferList* list,
                                  PacketDescription** descriptions, void* chain);
  static AudioStatus SupplyDecoded(AudioConverter, u32* frames, SoundBufferList* list,
                                   PacketDescription**, void* chain);
  Status Decode(u32& frames, SoundBufferList& list);
  Status ConfigureEncoder(KWObject codecSettings, StreamSound& output);

  const Supply supply_ = nullptr;
  const AudioConverterInputProc input_ = SupplySource;
  void* const inputRefCon_ = this;
  StreamFormatRecord source_{}, decoded_{}, output_{};
  PacketDescription sourcePacket_{};
  u32 largestPacket_ = 0;

  BufferList decodedBuffers_, outputBuffers_;
  std::vector<PacketDescription> outputPackets_;
  OwnedConverter decoder_;
  std::optional<ChannelMixer> mixer_;
  OwnedConverter encoder_;
};

}  // namespace exporting
