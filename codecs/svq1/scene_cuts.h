#pragma once

#include <algorithm>
#include <array>

#include "support/types.h"

namespace svq1 {

// Tells a cut by what the motion search leaves: much, or much more than in the last frames.
class SceneCuts {
 public:
  // The sensitivity is 0 to 100.
  bool IsCut(i64 error, int macroblocks, int sensitivity) {
    const i64 mean = error / macroblocks;
    const f64 usual = static_cast<f64>(std::ranges::max(recent_));
    if (mean > kAlwaysACut ||
        (usual > 0 && mean > kNeverACut && static_cast<f64>(error) > usual * Ratio(sensitivity))) {
      recent_ = {};
      return true;
    }
    if (error != 0) recent_ = {recent_[1], recent_[2], error};
    return false;
  }

 private:
  static constexpr int kNeverACut = 1764, kAlwaysACut = 10588;  // errors of a macroblock

  static f32 Ratio(int sensitivity) {
    return static_cast<f32>((sensitivity < 2 ? 223 : 233) - 2 * sensitivity) / 100;
  }

  std::array<i64, 3> recent_ = {};
};

}  // namespace svq1
