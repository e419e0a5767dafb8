#pragma once

#include <span>
#include <type_traits>

#include "support/byte_order.h"

// What the decoders of WAVE ADPCM share. Such sound lies in blocks of one size that each decode by
// themselves to the same number of frames.
namespace audio {

struct BlockLayout {
  u32 channels;
  u32 bytes;   // of one block
  u32 frames;  // that one block decodes to

  bool operator==(const BlockLayout&) const = default;
};

// Decoders write unsigned 8-bit samples (u8) or signed 16-bit ones in native order (i16).
template <class Sample>
void StoreSample(u8* to, i32 sample) {
  if constexpr (sizeof(Sample) == 1)
    *to = static_cast<u8>(sample >> 8 ^ 0x80);
  else
    StoreLittle(to, static_cast<i16>(sample));
}

// Calls decode(sample, channelCount, block, pcm) for every whole block that both sides hold. The
// first two only carry a type and a constant, so that each combination gets a loop of its own.
template <class Decode>
void DecodeBlocks(const BlockLayout& layout, std::span<const u8> blocks, u32 bitsPerSample,
                  std::span<u8> pcm, const Decode& decode) {
  const auto run = [&](auto sample, auto channelCount) {
    const std::size_t pcmBytes = layout.frames * channelCount * sizeof sample;
    while (blocks.size() >= layout.bytes && pcm.size() >= pcmBytes) {
      decode(sample, channelCount, blocks.data(), pcm.data());
      blocks = blocks.subspan(layout.bytes);
      pcm = pcm.subspan(pcmBytes);
    }
  };
  const auto runChannels = [&](auto sample) {
    if (layout.channels == 2)
      run(sample, std::integral_constant<u32, 2>{});
    else
      run(sample, std::integral_constant<u32, 1>{});
  };
  if (bitsPerSample == 8)
    runChannels(u8{});
  else
    runChannels(i16{});
}

}  // namespace audio
