#pragma once

#include <span>

#include "codecs/audio/adpcm_blocks.h"
#include "support/status.h"

// IMA ADPCM: four bits a sample, its distance from the last one in steps that adapt.
namespace audio {

struct ImaChannel {
  i32 predictor = 0;
  i32 stepIndex = 0;
};

// 'ima4' sound lies in packets of one channel each; those of a stereo sound take turns.
inline constexpr u32 kIma4Frames = 64;
inline constexpr u32 kIma4Bytes = 34;

// Codes as many whole packets of 16-bit samples in native order as both sides hold. There is one
// state for each channel; it goes on from packet to packet and from call to call.
void EncodeIma4(std::span<const u8> pcm, std::span<ImaChannel> channels, std::span<u8> packets);

// Reads the format record that WAVE files keep of IMA sound. kBadAtom when it is cut short,
// kBadSoundFormat when it describes what cannot be decoded.
Status ReadWaveImaFormat(std::span<const u8> record, BlockLayout& layout);

void DecodeWaveIma(const BlockLayout& layout, std::span<const u8> blocks, u32 bitsPerSample,
                   std::span<u8> pcm);

}  // namespace audio
