#pragma once

#include "codecs/svq1/macroblock.h"

// The gradual refresh: each frame codes the next few macroblocks without prediction.
namespace svq1 {

// Each chroma macroblock's place follows the 4 x 4 luma macroblocks that it colours.
inline void NumberForRefresh(const Macroblocks& luma, const Macroblocks& cb,
                             const Macroblocks& cr) {
  int next = 0;
  ForEachMacroblock(cb, [&](Place group, Macroblock& ofCb) {
    for (int i = 0; i < 16; ++i) {
      const int column = 4 * group.column + (i & 1) + (i >> 1 & 2);
      const int row = 4 * group.row + (i >> 1 & 1) + (i >> 2 & 2);
      if (column < luma.width && row < luma.height) luma.Row(row)[column].refreshNumber = next++;
    }
    ofCb.refreshNumber = next++;
    cr.Row(group.row)[group.column].refreshNumber = next++;
  });
}

struct RefreshWindow {
  int start = 0, end = 0;  // it may wrap around

  bool Holds(int number) const {
    return end < start ? number >= start || number < end : number >= start && number < end;
  }
};

class RefreshCycle {
 public:
  // The window of the next frame, for a cycle through `total` macroblocks in so many frames; none
  // without frames.
  RefreshWindow Next(int total, f64 frames) {
    ++framesSinceDelivery_;
    RefreshWindow window{end_, end_};
    if (!(frames > 0)) return window;
    if (end_ >= total) window = {};
    due_ += static_cast<f32>(static_cast<f64>(framesSinceDelivery_) * total / frames);
    if (due_ >= static_cast<f32>(total)) {
      due_ = 0;
      return {0, total};
    }
    const int count = static_cast<int>(due_);
    due_ -= static_cast<f32>(count);
    window.end += count;
    if (window.end > total) window.end -= total;
    return window;
  }

  // The frame after one that was dropped makes up for it.
  void Delivered(RefreshWindow window) {
    end_ = window.end;
    framesSinceDelivery_ = 0;
  }

 private:
  int end_ = 0;
  f32 due_ = 0;
  i64 framesSinceDelivery_ = 0;
};

}  // namespace svq1
