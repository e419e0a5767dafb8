#pragma once

#include <span>

#include "support/types.h"

namespace raw {

// 'raw ' and 'WRAW' frames hold the same RGB pixels, with the rows in opposite order and the bytes
// of each pixel reversed. One conversion therefore serves both ways.
struct RawFrameLayout {
  i32 width = 0, height = 0;
  i16 depth = 0;  // bits per pixel, above 32 = gray of depth - 32
};

// The output must be as long as the frame. Rows may be padded: their length is the frame's, divided
// by the height. Answers false when the frame can't hold the picture.
bool TranscodeRgbuToRaw(std::span<const u8> frame, const RawFrameLayout& layout,
                        std::span<u8> output);

}  // namespace raw
