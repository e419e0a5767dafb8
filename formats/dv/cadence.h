#pragma once

#include <span>
#include <vector>

#include "formats/dv/stream_kind.h"

namespace dv {

// How many sound samples one frame after the other holds, since few rates are a multiple of the
// frame rate.
class Cadence {
 public:
  static constexpr std::size_t kMostFramesToAlign = 48;

  Cadence(SoundKind sound, System system);

  std::span<const u32> Cycle() const { return cycle_; }
  std::size_t Position() const { return position_; }

  u32 Next();

  // A tape may begin anywhere in the cycle: finds out where from the samples of its first frames.
  // Fewer frames than a cycle has become the cycle themselves.
  void AlignWith(std::span<const u32> firstFrames);

 private:
  std::vector<u32> cycle_;
  std::size_t position_ = 0;
  bool needsLeapSamples_;
  u32 framesSinceLeap_ = 0;
};

}  // namespace dv
