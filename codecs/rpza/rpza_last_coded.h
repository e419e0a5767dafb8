#pragma once

#include <utility>
#include <vector>

#include "codecs/rpza/rpza_encoder.h"

namespace rpza {

// The source as it was when each block was last coded. Frames are compared with this, not with the
// source before them, or a slow fade would be skipped for ever.
class LastCoded {
 public:
  // Has a strip that begins at this row compared and kept. Until a frame was kept, the strip's own
  // previous picture stands for it.
  void Attach(Strip& strip, int pixelBytes, int firstRow) {
    const std::size_t rowBytes = static_cast<std::size_t>(strip.width) * pixelBytes;
    const std::size_t start = firstRow * rowBytes, end = start + strip.rows * rowBytes;
    if (std::exchange(rowBytes_, rowBytes) != rowBytes) delivered_.clear();
    if (end <= delivered_.size()) strip.previous = {&delivered_[start], std::ptrdiff_t(rowBytes)};
    if (start != underWay_.size()) return;  // a band above was not kept
    underWay_.resize(end);
    strip.lastCoded = &underWay_[start];
  }

  void BeginFrame() { underWay_.clear(); }
  // A frame that was compared with nothing leaves nothing: its source is what the decoder got.
  void FrameDelivered() { delivered_.swap(underWay_); }

 private:
  std::vector<u8> delivered_, underWay_;
  std::size_t rowBytes_ = 0;
};

}  // namespace rpza
