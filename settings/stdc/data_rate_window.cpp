/*
 * Adds a frame at the newest end and takes the same length of time off the oldest, so the window
 * always spans 1000 milliseconds.
 */
#include "settings/stdc/data_rate_window.h"

#include <algorithm>

#include "support/numbers.h"

namespace stdc {

void DataRateWindow::Add(u32 milliseconds, u32 bytes) {
  if (frames_[count_ - 1].milliseconds >= kShortestEntry) frames_[count_++] = {};
  frames_[count_ - 1].milliseconds += milliseconds;
  frames_[count_ - 1].bytes += bytes;
  bytes_ += bytes;

  i64 excess = milliseconds;
  while (excess >= frames_[0].milliseconds && excess > 0) {
    excess -= frames_[0].milliseconds;
    bytes_ -= frames_[0].bytes;
    DropOldest();
  }
  if (excess > 0) {
    Frame& oldest = frames_[0];
    // For 40 milliseconds out of an entry of 1000 with 50,000 bytes, 2,000 bytes go. The loop
    // above leaves excess below the entry's length, so the divisor is not zero.
    const i64 share = MultiplyDivide(oldest.bytes, excess, oldest.milliseconds);
    oldest.milliseconds -= excess;
    oldest.bytes -= share;
    bytes_ -= share;
  }
}

void DataRateWindow::DropOldest() {
  std::copy(frames_.begin() + 1, frames_.begin() + count_, frames_.begin());
  --count_;
}

}  // namespace stdc
