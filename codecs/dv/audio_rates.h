#pragma once

#include "codecs/dv/frame_layout.h"

namespace dv {

// The sampling rates of a DV frame, as the SMP field of the audio source pack numbers them.
enum class AudioRate : u8 { k48000, k44100, k32000 };

constexpr u32 HertzOf(AudioRate rate) {
  return rate == AudioRate::k48000 ? 48000 : rate == AudioRate::k44100 ? 44100 : 32000;
}

// How many samples of each channel a frame holds: the fewest, to which the pack adds up to 63, and
// the number that descriptions count with.
struct SamplesPerFrame {
  u16 minimum;
  u16 nominal;
};

constexpr SamplesPerFrame SamplesPerFrameAt(AudioRate rate, System system) {
  constexpr SamplesPerFrame samples[2][3] = {{{1580, 1602}, {1452, 1472}, {1053, 1068}},
                                             {{1896, 1920}, {1742, 1764}, {1264, 1280}}};
  return samples[static_cast<int>(system)][static_cast<int>(rate)];
}

}  // namespace dv
