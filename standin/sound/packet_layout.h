#pragma once

#include "host/stream_formats.h"

// How compressed sound lies in packets.

struct PacketSize {
  u32 frames = 0;
  u32 bytes = 0;  // of all channels
};

// What an open sound component codes, which may depend on its settings.
PacketFormatInfo CodecLayout(Instance codec, u32 channels);
// The same of any format, by its code alone.
Status FormatLayout(FourCC format, i16 channels, i16 sampleSize, PacketFormatInfo* info);
