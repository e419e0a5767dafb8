#pragma once

#include "codecs/film_testing.h"
#include "codecs/vq/frame_encoder.h"

namespace vq {

// The engine as its shell uses it, on frames of 32 bits whose sizes are multiples of 4.
struct TestEncoder {
  i16 depth = 24;
  SizeWish size{.quality = 512};
  const Palette* palette = nullptr;
  EncodedFrame last{};
  std::vector<u8> buffer{};

  // The bytes are good until the next frame; there are none after a failure.
  std::span<const u8> Encode(const film::Frame& frame, FrameType type) {
    const FrameOrder order{{frame.bytes.data(), frame.RowBytes(), SourceFormat::kArgb},
                           {frame.width, frame.height, depth},
                           size,
                           type == kKeyFrame,
                           palette};
    buffer.resize(static_cast<std::size_t>(LargestFrame(frame.width, frame.height)));
    last.bytes = {};
    EncodeFrame(order, last.history, buffer, last);
    return last.bytes;
  }
};

}  // namespace vq
