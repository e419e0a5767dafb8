#pragma once

#include "host/image_records.h"

namespace rpza {

// What the bands of the frame that is being compressed add up to.
struct CompressedFrame {
  u32 size;       // bytes so far, the header included
  u8 similarity;  // to the frame before: 0 none was looked at, 255 no block changed
};

// Selector 4: compresses one band into the request's buffer, or through it to its flush procedure.
ComponentResult CompressBand(CompressedFrame& frame, FrameCompressRequest& request);

}  // namespace rpza
