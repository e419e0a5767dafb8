#pragma once

#include "host/components.h"

// What sound compressors publish about themselves ('snfo').
namespace settings {

enum SoundCompressorFlags : u32 {
  kRateKind = 0x3,
  kVariableRate = 0x2,  // as the rate kind
  kHasRateList = 0x4,
  kChangesRate = 0x8,
};

// Of a compressor or a decompressor; 0 where it publishes none.
u32 FlagsOfSoundCodec(Component codec);

// Whether the format's compressor makes another rate than it is fed with. Only then does a stored
// input rate ('ssir') say what to feed it: for other formats it tells of the client's own sound.
bool CompressorChangesRate(FourCC format);

}  // namespace settings
