#pragma once

#include <span>

#include "host/audio_converters.h"

// What the host and its clients read out of stream formats and lists of buffers.

inline bool IsPcm(const StreamFormatRecord& format) { return format.format == 'lpcm'; }

inline std::span<SoundBuffer> BuffersOf(SoundBufferList& list) {
  return {+list.buffers, list.count};
}
