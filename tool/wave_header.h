#pragma once

#include <cstdio>
#include <optional>

#include "host/sound.h"

struct WaveHeader {
  StreamFormatRecord format;
  std::optional<u32> bytes;  // of sound; nothing when the writer did not know, as in a pipe
};

// Reads a WAVE file of linear PCM, integer or float, up to its first sample; nothing for any other.
std::optional<WaveHeader> ReadWaveHeader(std::FILE* file);
