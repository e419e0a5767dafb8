/*
 * Offers two of the host's sound compressors as converters, which share one class and differ in
 * packet description and compress function. Mono goes straight from the samples to the packets;
 * stereo is coded one channel at a time into a buffer and then interleaved by packet. Each channel
 * has its own state, passed as both state arguments and cleared by Reset.
 */
#include "codecs/audio/sound_encoder.h"
#include "support/exported.h"

namespace audio {
namespace {

constexpr u32 kPacketFrames = 6;
constexpr u32 kPacketsPerCall = 170;

// The host codes the packets of one channel at a time; those of a stereo sound take turns.
template <const PacketFormatInfo& packet, const auto& compress>
class KovaEncoder final : public SoundEncoder {
 public:
  KovaEncoder() : SoundEncoder(packet, kPacketsPerCall * kPacketFrames, 8) {}

  void Reset() override {
    SoundEncoder::Reset();
    states_ = {};
  }

 private:
  void Encode(std::span<const u8> pcm, std::span<u8> packets) override {
    const u32 channels = output.channels;
    // Samples are one byte each here, so bytes over channels are frames.
    const u32 frames = static_cast<u32>(pcm.size() / channels);
    if (channels == 1) {
      compress(pcm.data(), packets.data(), frames, &states_[0], &states_[0], 1, 1);
      return;
    }
    constexpr u32 kBytes = packet.bytesPerPacket;
    // Room for 170 packets, 340 bytes at two bytes each, so a call must not bring more than 1020
    // frames.
    std::array<u8, kPacketsPerCall * kBytes> oneChannel;
    for (u32 c = 0; c < channels; ++c) {
      compress(pcm.data(), oneChannel.data(), frames, &states_[c], &states_[c], channels, c + 1);
      // Packet 3 of the second channel, at two bytes a packet, lands at (3 * 2 + 1) * 2 = 14.
      for (u32 i = 0; i < frames / kPacketFrames; ++i)
        for (u32 byte = 0; byte < kBytes; ++byte)
          packets[(i * channels + c) * kBytes + byte] = oneChannel[i * kBytes + byte];
    }
  }

  std::array<std::array<u8, 128>, 2> states_{};
};

constexpr PacketFormatInfo kKova3{sizeof(PacketFormatInfo), 'KOV3', 3, kPacketFrames, 2, 2, 1, 0};
constexpr PacketFormatInfo kKova6{sizeof(PacketFormatInfo), 'KOV6', 4, kPacketFrames, 1, 1, 1, 0};

}  // namespace
}  // namespace audio

EXPORTED ComponentResult Kova3CompDispatch(ComponentParamBlock* block, void* storage) {
  using Encoder = audio::KovaEncoder<audio::kKova3, HostSoundKova3Compress>;
  return audio::DispatchSoundConverter<Encoder>(block, storage);
}

EXPORTED ComponentResult Kova6CompDispatch(ComponentParamBlock* block, void* storage) {
  using Encoder = audio::KovaEncoder<audio::kKova6, HostSoundKova6Compress>;
  return audio::DispatchSoundConverter<Encoder>(block, storage);
}
