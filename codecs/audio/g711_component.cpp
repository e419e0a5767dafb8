/*
 * Makes the two G.711 encoders available as sound components. Each exported function passes its
 * calls to DispatchSoundConverter with a G711Encoder for its format, and that class leaves the
 * samples to the encoding function in its template argument.
 */
#include "codecs/audio/g711.h"
#include "codecs/audio/sound_encoder.h"
#include "support/exported.h"

namespace audio {
namespace {

template <FourCC format, auto encodeSamples>
class G711Encoder final : public SoundEncoder {
 public:
  G711Encoder() : SoundEncoder({sizeof(PacketFormatInfo), format, -1, 1, 1, 1, 2, 0}, 1024, 16) {}

 private:
  // Each sample is coded by itself, so nothing carries over between calls and interleaved channels
  // stay interleaved.
  void Encode(std::span<const u8> pcm, std::span<u8> packets) override {
    encodeSamples(pcm, packets);
  }
};

}  // namespace
}  // namespace audio

EXPORTED ComponentResult aLawCompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<audio::G711Encoder<'alaw', audio::EncodeALaw>>(block,
                                                                                      storage);
}

EXPORTED ComponentResult uLawCompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<audio::G711Encoder<'ulaw', audio::EncodeMuLaw>>(block,
                                                                                       storage);
}
