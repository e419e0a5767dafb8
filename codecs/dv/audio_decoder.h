#pragma once

#include <optional>
#include <span>

#include "codecs/dv/frame_layout.h"

namespace dv {

// No frame gives more samples of a channel.
inline constexpr int kMostAudioSamples = 2000;

struct DecodedAudio {
  int samples;  // of each channel
  int nominal;  // what the frame counts for in descriptions
  std::size_t
      bytes;  // of the frame, and of a second one that holds more channels: those are left out
};

// Decodes the sound of the frame at the beginning of the data into interleaved stereo. Missing
// samples repeat the one before; a frame without sound gives silence as long as the frame, at the
// given rate in Hz. Nothing when the frame is cut.
std::optional<DecodedAudio> DecodeAudio(std::span<const u8> data, u32 rate,
                                        std::span<i16, 2 * kMostAudioSamples> stereo);

}  // namespace dv
