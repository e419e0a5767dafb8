#pragma once

#include "host/types.h"

// The KOVA packet coders, each for one channel of interleaved 8-bit sound. A packet holds the means
// of six samples: of each half (3 to 1, two bytes) or of all (6 to 1, one byte).
void CompressKova3(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                   u32 channelCount, u32 channel);
void CompressKova6(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                   u32 channelCount, u32 channel);
