#pragma once

#include "codecs/jpeg/scan_header.h"

namespace jpeg {

// The most that a picture should take, by quality (0 to 1024).
i64 EstimateMaxJpegSize(i64 width, i64 height, u32 quality);

// The same for a whole frame with its headers; held to 32 bits.
i32 MaxCompressedSize(StreamFormat stream, int width, int height, bool gray, u32 quality,
                      const Attachments& attachments);

}  // namespace jpeg
