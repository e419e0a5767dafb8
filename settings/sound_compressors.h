#pragma once

#include <span>
#include <vector>

#include "host/components.h"
#include "host/owned_handle.h"

// What sound compressors publish about themselves ('snfo'), and how they are told of the sound that
// they will get. All throw std::bad_alloc.
namespace settings {

enum SoundCompressorFlags : u32 {
  kRateKind = 0x3,
  kVariableRate = 0x2,  // as the rate kind
  kHasRateList = 0x4,
  kChangesRate = 0x8,
};

// Of a compressor or a decompressor; 0 where it publishes none.
u32 FlagsOfSoundCodec(Component codec);

bool HasSoundCompressor(FourCC format);

// Whether the format's compressor makes another rate than it is fed with. Only then does a stored
// input rate ('ssir') say what to feed it: for other formats it tells of the client's own sound.
bool CompressorChangesRate(FourCC format);

// Stored codec settings as a compressor takes them. Not every one asks for their length, so the
// chain is given an end that it cannot miss.
std::vector<u8> EndedChain(std::span<const u8> atoms);

// The settings may be empty for none. The rate is unsigned 16.16.
void TellCompressor(Instance compressor, std::span<const u8> chain, u32 rate, u32 channels);

// The settings that the compressor makes of that; null where it has none.
ComponentResult GetCompressorSettings(Instance compressor, OwnedHandle& chain);

}  // namespace settings
