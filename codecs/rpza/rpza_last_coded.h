#pragma once

#include <utility>
#include <vector>

#include "codecs/row_sums.h"
#include "codecs/rpza/rpza_encoder.h"

namespace rpza {

// The source as it was when each block was last coded. Frames are compared with this, not with the
// source before them, or a slow fade would be skipped for ever.
class LastCoded {
 public:
  // Has a strip that begins at this row compared and kept. Where nothing was kept of the frame that
  // the strip's previous picture shows, that picture itself is compared.
  void Attach(Strip& strip, int pixelBytes, int firstRow) {
    const std::size_t rowBytes = static_cast<std::size_t>(strip.width) * pixelBytes;
    if (std::exchange(rowBytes_, rowBytes) != rowBytes) ForgetFrames();
    const std::size_t start = firstRow * rowBytes;
    RowSums previous;
    previous.Add(strip.previous.first, strip.previous.rowBytes, rowBytes, strip.rows);
    for (const Frame* frame : {&latest_, &beforeLatest_})
      if (frame->source.Have(previous, firstRow)) {
        strip.previous = {&frame->blocks[start], std::ptrdiff_t(rowBytes)};
        followsLatest_ = frame == &latest_;
        break;
      }
    if (start != underWay_.blocks.size()) return;  // a band above was not kept
    underWay_.source.Add(strip.source.first, strip.source.rowBytes, rowBytes, strip.rows);
    underWay_.blocks.resize(start + strip.rows * rowBytes);
    strip.lastCoded = &underWay_.blocks[start];
  }

  void BeginFrame() {
    underWay_.source.Clear();
    underWay_.blocks.clear();
    followsLatest_ = false;
  }

  void FrameDelivered() {
    // A frame that was compared with nothing leaves nothing: its source is what the decoder got.
    if (underWay_.blocks.empty()) return ForgetFrames();
    // A caller who compresses the frame once more has it compared with the same again.
    if (followsLatest_) std::swap(latest_, beforeLatest_);
    std::swap(latest_, underWay_);
  }

 private:
  struct Frame {
    RowSums source;
    std::vector<u8> blocks;
  };

  void ForgetFrames() { latest_ = beforeLatest_ = {}; }

  Frame latest_, beforeLatest_, underWay_;
  bool followsLatest_ = false;
  std::size_t rowBytes_ = 0;
};

}  // namespace rpza
