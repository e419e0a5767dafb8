#pragma once

#include <vector>

#include "support/types.h"

// The low-pass filter by which rates change: a sinc under a Kaiser window. It is flat up to 88 % of
// the lower rate's Nyquist frequency, and 90 dB down from that frequency on.
class SincFilter {
 public:
  // Step is the number of input frames for one of the output. The filter is worked out for so many
  // even places between two frames, or for fewer, with straight lines between those.
  SincFilter(f64 step, u64 places);

  // A sum takes this many frames; the one at Reach() - 1 is the last that is not behind its place.
  static std::size_t TapsFor(f64 step);
  std::size_t Taps() const { return taps_; }
  std::size_t Reach() const { return taps_ / 2; }

  // The sound of one channel at a place, counted from 0 at that frame.
  f32 At(const f32* frames, u64 place) const;

 private:
  std::size_t taps_;
  f64 rowsPerPlace_;
  std::vector<f32> rows_;  // of weights; one more than there are, for the line to the next frame
};
