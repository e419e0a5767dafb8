#include "codecs/audio/ima_adpcm.h"

#include <cstdlib>

#include "codecs/audio/ima_tables.h"
#include "support/byte_reader.h"

namespace audio {
namespace {

void Advance(ImaChannel& channel, i32 sample, u32 code) {
  channel.predictor = std::clamp(sample, -32768, 32767);
  channel.stepIndex = kImaNextIndex[channel.stepIndex][code & 7];
}

// Written without branches, since no processor foretells the codes of a sound.
[[gnu::always_inline]] inline u32 EncodeSample(ImaChannel& channel, i32 sample) {
  const i32 step = kImaSteps[channel.stepIndex];
  const i32 distance = sample - channel.predictor;
  i32 rest = std::abs(distance);
  u32 code = 0;
  for (int bit = 2; bit >= 0; --bit) {
    const i32 less = rest - (step >> (2 - bit));
    code |= (less >= 0) << bit;
    rest = less >= 0 ? less : rest;
  }
  // The decoder reaches what the code covers and an eighth of a step more.
  const i32 miss = (step >> 3) - rest;
  Advance(channel, sample + (distance < 0 ? -miss : miss), code);
  return code | (distance < 0 ? 8 : 0);
}

// The channels advance side by side: each sample waits for the one before it in its channel only.
template <u32 channelCount>
void EncodePackets(const u8* pcm, ImaChannel* channels, u8* packets, std::size_t count) {
  ImaChannel states[channelCount];
  std::copy_n(channels, channelCount, states);
  for (; count > 0; --count, packets += channelCount * kIma4Bytes) {
    for (u32 c = 0; c < channelCount; ++c)
      StoreBig(packets + c * kIma4Bytes,
               static_cast<u16>((states[c].predictor & 0xFF80) | states[c].stepIndex));
    for (u32 i = 0; i < kIma4Frames / 2; ++i, pcm += 4 * channelCount)
      for (u32 c = 0; c < channelCount; ++c) {
        const u32 low = EncodeSample(states[c], LoadLittle<i16>(pcm + 2 * c));
        const u32 high = EncodeSample(states[c], LoadLittle<i16>(pcm + 2 * (channelCount + c)));
        packets[c * kIma4Bytes + 2 + i] = static_cast<u8>(high << 4 | low);
      }
  }
  std::copy_n(states, channelCount, channels);
}

// One channel's header in a WAVE block: the first sample, the step index, a reserved byte.
constexpr u32 kHeaderBytes = 4;

// After the headers the channels take turns by eight samples, the low half of a byte first.
template <class Sample, u32 channelCount>
void DecodeBlock(const u8* block, u32 frames, u8* pcm) {
  ImaChannel states[channelCount];
  for (u32 c = 0; c < channelCount; ++c, block += kHeaderBytes) {
    states[c] = {LoadLittle<i16>(block), std::min<i32>(block[2], kImaLastStep)};
    StoreSample<Sample>(pcm + c * sizeof(Sample), states[c].predictor);
  }
  for (u32 frame = 1; frame < frames; ++frame) {
    pcm += channelCount * sizeof(Sample);
    const u32 at = frame - 1;
    const u8* const codes = block + at / 8 * 4 * channelCount + at % 8 / 2;
    for (u32 c = 0; c < channelCount; ++c) {
      const u32 code = codes[c * 4] >> at % 2 * 4 & 15;
      Advance(states[c], states[c].predictor + kImaDistances[states[c].stepIndex][code], code);
      StoreSample<Sample>(pcm + c * sizeof(Sample), states[c].predictor);
    }
  }
}

}  // namespace

void EncodeIma4(std::span<const u8> pcm, std::span<ImaChannel> channels, std::span<u8> packets) {
  const auto encode = channels.size() == 2 ? EncodePackets<2> : EncodePackets<1>;
  const std::size_t count = std::min(pcm.size() / (2 * kIma4Frames * channels.size()),
                                     packets.size() / (kIma4Bytes * channels.size()));
  encode(pcm.data(), channels.data(), packets.data(), count);
}

Status ReadWaveImaFormat(std::span<const u8> record, BlockLayout& layout) {
  ByteReader reader(record);
  reader.Skip(2);
  const u32 channels = reader.Little<u16>();
  reader.Skip(8);
  const u32 blockBytes = reader.Little<u16>();
  const u32 bitsPerSample = reader.Little<u16>();
  if (!reader.Ok()) return kBadAtom;

  const u32 headers = kHeaderBytes * channels;
  if (channels < 1 || channels > 2 || bitsPerSample != 4 || blockBytes < headers)
    return kBadSoundFormat;
  if (channels == 2 && (blockBytes - headers) % 8 != 0) return kBadSoundFormat;
  layout = {channels, blockBytes, (blockBytes - headers) * 2 / channels + 1};
  return kSuccess;
}

void DecodeWaveIma(const BlockLayout& layout, std::span<const u8> blocks, u32 bitsPerSample,
                   std::span<u8> pcm) {
  DecodeBlocks(layout, blocks, bitsPerSample, pcm,
               [&](auto sample, auto channelCount, const u8* block, u8* to) {
                 DecodeBlock<decltype(sample), channelCount>(block, layout.frames, to);
               });
}

}  // namespace audio
