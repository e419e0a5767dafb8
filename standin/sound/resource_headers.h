#pragma once

#include "host/types.h"

// The headers of sound resources in handles, as host/sound.h describes them.
Status WriteResourceHeader(Handle resource, i16 channels, u32 sampleRate, i16 sampleSize,
                           FourCC format, i16 baseNote, u32 byteCount, i16* headerLength);
Status FindResourceHeader(Handle resource, u32* offset);
