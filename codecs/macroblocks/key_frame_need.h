#pragma once

#include <algorithm>

#include "codecs/macroblocks/frame_request.h"

namespace macroblocks {

// Who keeps to a key-frame rate.
enum class KeyFramePace {
  kCounted,   // the encoder
  kByCaller,  // who then asks for each key frame
  kNone,      // nobody: something else takes the place of key frames
};

// Whether H.261 or H.263 has to make a key frame, before a look at the picture.
struct KeyFrameNeed {
  u32 framesSinceLast = 0;
  bool due = false;
  bool must = false;  // then no empty picture takes its place, whatever it costs

  KeyFrameNeed(const FrameRequest& request, i32 lastKeyFrame, bool opensSequence, KeyFramePace pace)
      : framesSinceLast(static_cast<u32>(request.number) - static_cast<u32>(lastKeyFrame)) {
    const u32 keyFrameRate = request.keyFrameRate;
    const bool counted = keyFrameRate > 0 && pace == KeyFramePace::kCounted;
    const bool asked =
        request.wantsKeyFrame && (keyFrameRate == 0 || pace == KeyFramePace::kByCaller);
    must = opensSequence || request.forcesKeyFrame ||
           (counted && framesSinceLast >= OverdueAfter(keyFrameRate));
    due = must || asked || (counted && framesSinceLast >= keyFrameRate);
  }

 private:
  // A data rate may put a key frame off, but not for good. Sooner than that, even the coarsest
  // would take a multiple of a low rate.
  static constexpr i64 OverdueAfter(u32 keyFrameRate) {
    return std::max(2 * i64{keyFrameRate}, i64{24});
  }
};

}  // namespace macroblocks
