#pragma once

#include <array>

#include "support/types.h"

namespace stdc {

// The last 1000 milliseconds of a compressed sequence, frame by frame: it tells how many bytes they
// took, from which a compressor learns how far it is off the wanted data rate.
class DataRateWindow {
 public:
  // Begins as if the second before had taken exactly its share.
  explicit DataRateWindow(u32 bytesPerSecond) : frames_{{{1000, bytesPerSecond}}} {}

  void Add(u32 milliseconds, u32 bytes);

  i64 Bytes() const { return bytes_; }

 private:
  struct Frame {
    i64 milliseconds, bytes;
  };

  // Shorter frames share an entry, so that a second never has more than there is room for.
  static constexpr i64 kShortestEntry = 18;

  void DropOldest();

  std::array<Frame, 1000 / kShortestEntry + 3> frames_;  // oldest first
  std::size_t count_ = 1;
  i64 bytes_ = frames_[0].bytes;
};

}  // namespace stdc
