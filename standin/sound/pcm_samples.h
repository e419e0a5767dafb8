#pragma once

#include "host/sound.h"

// Single samples as 32-bit numbers that use the whole range: linear PCM of every size and order,
// and A-law and mu-law, which are only read.
struct SampleForm {
  FourCC format;
  u32 bytes;
  bool isUnsigned, isBig;
};

SampleForm FormOf(const SoundBufferRecord& sound);
i32 ReadSample(const SampleForm& form, const u8* from);
void WriteSample(const SampleForm& form, i32 sample, u8* to);
