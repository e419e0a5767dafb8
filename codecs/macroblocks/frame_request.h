#pragma once

#include <optional>

#include "codecs/macroblocks/rate_buffer.h"
#include "codecs/macroblocks/source_pixels.h"

// What video encoders are asked, and what they answer.
namespace macroblocks {

// For H.261 and H.263.
struct FrameRequest {
  SourcePixels source = {};  // goes into the picture's top left corner
  i32 number = 0;            // the last one again takes that frame's place
  u32 spatialQuality = 0;
  std::optional<DataRate> dataRate = {};
  bool hasUntimedRate = false;  // one for frames without a duration, which limits nothing
  u32 milliseconds = 0;         // how long the frame lasts, known at times without a data rate too
  u32 keyFrameRate = 0;
  bool wantsKeyFrame = false;  // a key-frame rate may overrule it, and a data rate refuse it
  bool forcesKeyFrame = false;
  bool fast = false;
};

// For SVQ1 and SVQ3.
struct RateRequest {
  int quality = 0;   // 0 to 100; counts without a data rate
  i32 dataRate = 0;  // bytes a second, or 0
  f32 framesPerSecond = 10;
  i32 keyFrameRate = 0;  // the distance that the caller means to keep, or 0
};

// After an empty frame a decoder shows the last picture again.
enum class FrameKind { kKey, kPredicted, kEmpty };

struct CodedFrame {
  FrameKind kind = FrameKind::kEmpty;
  std::size_t size = 0;
};

}  // namespace macroblocks
