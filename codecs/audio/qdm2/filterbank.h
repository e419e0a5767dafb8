#pragma once

#include <array>
#include <span>

#include "support/types.h"

namespace audio::qdm2 {

// The analysis filterbank of MPEG-1 audio (ISO/IEC 11172-3) for one channel, a frame at a time.
class Filterbank {
 public:
  static constexpr int kBands = 32;
  static constexpr int kFrameSamples = 4096;
  using Subbands = std::array<std::array<f32, kBands>, kFrameSamples / kBands>;  // by time

  // A frame of a half or a quarter of the samples is stretched to the whole, and so fills only
  // that share of the bands.
  void Analyse(std::span<const f32> frame, Subbands& subbands);

 private:
  static constexpr int kHistory = 512 - kBands;

  std::array<f32, kHistory + kFrameSamples> samples_{};
};

}  // namespace audio::qdm2
