#pragma once

#include "host/sound.h"

// Whether this host converts the format itself; for all others it opens a component.
bool IsHostPcm(FourCC format);

// How sound lies in packets: PCM, what an open sound component codes (which may depend on its
// settings), and any format by its code.
PacketFormatInfo PcmLayout(const SoundBufferRecord& sound);
PacketFormatInfo CodecLayout(Instance codec, u16 channels);
Status FormatLayout(FourCC format, i16 channels, i16 sampleSize, PacketFormatInfo* info);
