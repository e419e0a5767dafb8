#pragma once

#include <array>
#include <optional>
#include <span>

#include "codecs/dv/frame_layout.h"

namespace dv {

// No frame gives more samples of a channel.
inline constexpr int kMostAudioSamples = 2000;

struct DecodedAudio {
  int samples;        // of each channel
  int nominal;        // what the frame counts for in descriptions
  std::size_t bytes;  // of the frame, and of the second one that further channels take
  System system;

  // For the next frame, if its rate has to change.
  int nextPlace = 0;  // of its first sample
  std::array<i16, 2> last{};
};

// Decodes the sound of the frame that the data begin with into interleaved stereo. Since a tape may
// change its rate, the sound gets the given one, if that is one of DV's. Missing samples repeat the
// one before. A frame without sound gives silence as long as the frame. A blank frame is of the
// system of the frame before. Nothing when the frame is cut.
std::optional<DecodedAudio> DecodeAudio(std::span<const u8> data, u32 hertz,
                                        std::span<i16, 2 * kMostAudioSamples> stereo,
                                        const std::optional<DecodedAudio>& before = {});

}  // namespace dv
