#pragma once

#include <algorithm>

#include "support/types.h"

namespace svq3 {

struct MacroblockRange {
  int first = 0, end = 0;

  bool Holds(int index) const { return index >= first && index < end; }
};

// Sends each macroblock anew once in a period of predicted pictures, in raster order. A key picture
// begins a new cycle.
class RefreshCycle {
 public:
  // Those of the next picture. A period of 0 means no refresh.
  MacroblockRange Advance(int period, int macroblocks) {
    MacroblockRange due{done_, done_};
    ++pictures_;
    if (period > 0) {
      const i64 share = (i64{pictures_} * macroblocks + period - 1) / period;
      done_ = due.end = static_cast<int>(std::clamp<i64>(share, done_, macroblocks));
    }
    if (pictures_ >= period) *this = {};
    return due;
  }

 private:
  int pictures_ = 0, done_ = 0;
};

}  // namespace svq3
