#include "standin/sound/chain/own_decoders.h"

#include "codecs/audio/ima_adpcm.h"
#include "codecs/audio/ima_tables.h"
#include "support/byte_order.h"

namespace {

// ITU-T G.711: sign, three bits of exponent, four of mantissa, a half step added.
void DecodeMuLaw(const u8* packet, Sample* to, std::size_t) {
  const u8 code = ~*packet;
  const i32 magnitude = (((code & 15) * 2 + 33) << (code >> 4 & 7)) - 33;
  *to = (code & 0x80 ? -magnitude : magnitude) / 8192.0;
}

void DecodeALaw(const u8* packet, Sample* to, std::size_t) {
  const u8 code = *packet ^ 0xD5;
  const i32 exponent = code >> 4 & 7, mantissa = (code & 15) * 2 + 1;
  const i32 magnitude = exponent == 0 ? mantissa : (mantissa + 32) << (exponent - 1);
  *to = (code & 0x80 ? -magnitude : magnitude) / 4096.0;
}

// Nine bits of the predictor and seven of the step index; then the codes, the low half first.
void DecodeIma4(const u8* packet, Sample* to, std::size_t stride) {
  const i32 header = LoadBig<i16>(packet);
  i32 predictor = header & ~0x7F, index = std::min(header & 0x7F, audio::kImaLastStep);
  for (u32 i = 0; i < audio::kIma4Frames; ++i) {
    const u32 code = packet[2 + i / 2] >> i % 2 * 4 & 15;
    predictor = std::clamp(predictor + audio::kImaDistances[index][code], -32768, 32767);
    index = audio::kImaNextIndex[index][code & 7];
    to[i * stride] = predictor / 32768.0;
  }
}

// Each byte is the mean of its share of six unsigned samples (kova_packets.h).
template <u32 bytes>
void DecodeKova(const u8* packet, Sample* to, std::size_t stride) {
  for (u32 i = 0; i < 6; ++i) to[i * stride] = (packet[i * bytes / 6] - 128) / 128.0;
}

constexpr OwnDecoder kDecoders[] = {
    {'ulaw', {1, 1}, DecodeMuLaw},
    {'alaw', {1, 1}, DecodeALaw},
    {'ima4', {audio::kIma4Frames, audio::kIma4Bytes}, DecodeIma4},
    {'KOV3', {6, 2}, DecodeKova<2>},
    {'KOV6', {6, 1}, DecodeKova<1>},
};

}  // namespace

void OwnDecoder::Decode(std::span<const u8> packets, u32 channels, std::span<Sample> to) const {
  const std::size_t count = std::min(packets.size() / packet.bytes, to.size() / packet.frames);
  for (std::size_t first = 0; first + channels <= count; first += channels)
    for (u32 c = 0; c < channels; ++c)
      decodePacket(&packets[(first + c) * packet.bytes], &to[first * packet.frames + c], channels);
}

const OwnDecoder* FindOwnDecoder(FourCC format) {
  const auto found = std::ranges::find(kDecoders, format, &OwnDecoder::format);
  return found == std::end(kDecoders) ? nullptr : found;
}
