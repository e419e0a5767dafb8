/*
 * Codes 16-bit sound as 'ima4' packets behind a sound converter's entry point, with each channel's
 * state going on from call to call until Reset clears it.
 */
#include "codecs/audio/ima_adpcm.h"
#include "codecs/audio/sound_encoder.h"
#include "support/exported.h"

namespace audio {
namespace {

constexpr PacketFormatInfo kPacket{
    sizeof(PacketFormatInfo), 'ima4', -1, kIma4Frames, kIma4Bytes, kIma4Bytes, 2, 0};

class ImaEncoder final : public SoundEncoder {
 public:
  ImaEncoder() : SoundEncoder(kPacket, 1024, 16) {}

  void Reset() override {
    SoundEncoder::Reset();
    channels_ = {};
  }

 private:
  void Encode(std::span<const u8> pcm, std::span<u8> packets) override {
    // The number of states tells EncodeIma4 how many channels take turns, so a mono sound must
    // pass just one.
    EncodeIma4(pcm, std::span(channels_).first(output.channels), packets);
  }

  std::array<ImaChannel, 2> channels_;
};

}  // namespace
}  // namespace audio

EXPORTED ComponentResult IMACompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<audio::ImaEncoder>(block, storage);
}
