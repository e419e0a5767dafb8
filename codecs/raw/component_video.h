#pragma once

#include <span>

#include "codecs/raw/format.h"
#include "support/status.h"

namespace raw {

// Draws a 'r408' picture as alpha, red, green and blue of 8 bits each, and a 'v408' picture as
// 'r408'. Answers kDamagedData when its last row is not in the data.
Status DrawComponentVideo(const Picture& picture, std::span<const u8> data, u8* destination,
                          std::ptrdiff_t destinationRowBytes);

}  // namespace raw
