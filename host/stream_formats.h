#pragma once

#include <span>

#include "host/audio_converters.h"

// What the host and its clients read out of stream formats and lists of buffers.

inline bool IsPcm(const StreamFormatRecord& format) { return format.format == 'lpcm'; }

// DV sound lies between the pictures of DV frames. Only whole ones decode, to as many samples as
// they happen to hold, and their bytes are the same for any number of channels.
constexpr bool IsDvSound(FourCC format) { return format == 'dvca' || format == 'vdva'; }

inline std::span<SoundBuffer> BuffersOf(SoundBufferList& list) {
  return {+list.buffers, list.count};
}
