#pragma once

#include <span>

#include "formats/avi/avi_format.h"
#include "support/status.h"

namespace avi {

// A stream of sound whose format is said by these four.
SoundStream DescribeSound(FourCC format, u16 channels, u16 sampleSize, u32 sampleRate);

// A stream of ADPCM, whose compressor has the format record among its 'wave' settings.
Status DescribeAdpcm(FourCC format, std::span<const u8> waveChain, u16 channels, u32 sampleRate,
                     SoundStream& stream);

}  // namespace avi
