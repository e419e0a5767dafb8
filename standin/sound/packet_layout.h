#pragma once

#include "host/sound.h"

// How compressed sound lies in packets.

struct PacketSize {
  u32 frames = 0;
  u32 bytes = 0;  // of all channels
};

// DV sound lies between the pictures of DV frames. Only whole ones decode, to as many samples as
// they happen to hold, and their bytes are the same for any number of channels.
constexpr bool IsDvSound(FourCC format) { return format == 'dvca' || format == 'vdva'; }

// What an open sound component codes, which may depend on its settings.
PacketFormatInfo CodecLayout(Instance codec, u32 channels);
// The same of any format, by its code alone.
Status FormatLayout(FourCC format, i16 channels, i16 sampleSize, PacketFormatInfo* info);
