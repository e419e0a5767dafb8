#pragma once

#include "settings/stdaudio/model/settings.h"

namespace stdaudio {

// How loud each channel of the input is in each of the output.
struct MixMap {
  static constexpr f32 kUnchanged = -1;  // the mixer keeps the level that it has

  u32 inputs = 0, outputs = 0;
  std::vector<f32> levels;

  std::span<f32> Row(u32 input) {
    return std::span(levels).subspan(std::size_t{input} * outputs, outputs);
  }
};

// Asks the host, channel by channel. A side without a layout has the usual one.
AudioStatus MapChannels(const Side& input, const Side& output, MixMap& map);

}  // namespace stdaudio
