#pragma once

#include "codecs/h263/picture_format.h"

namespace h263 {

// ITU-T H.263, 4.4: a macroblock is to be intra at least once in so many times.
constexpr u32 kForcedUpdatePeriod = 132;

// Gradual refresh: in place of key frames, each macroblock is coded intra once in a period. The
// counters say how many more predictions its content may go through, and travel with the vectors.
class RefreshCounters {
 public:
  RefreshCounters() { Restart(kForcedUpdatePeriod); }

  // The period is at least 1.
  void Restart(u32 period);
  // After a key frame, so that the source's macroblocks are not all due together.
  void Scatter(Size source, u32 seed);

  // Counts one more prediction of the macroblock. False when it must be intra instead.
  bool Predict(PictureFormat format, Place place, MotionVector vector);
  void Renew(Place place) { counters_[place] = period_; }

 private:
  u32 period_;
  MacroblockMap<u32> counters_;
};

}  // namespace h263
