#pragma once

#include <algorithm>
#include <cstring>
#include <span>

#include "support/types.h"

namespace pixels {

// Which pixels of a destination may be drawn: one bit a pixel, the highest bit of a byte first.
struct Mask {
  const u8* bits;  // of the row at top; null where everything may be drawn
  i32 rowBytes;
  i32 top, bottom;  // destination rows that the mask covers, the bottom one excluded

  // The bits of a destination row from a pixel on whose number is a multiple of 8; none where the
  // mask does not reach.
  std::span<const u8> Row(i32 row, i32 pixel) const {
    if (row < top || row >= bottom || pixel / 8 >= rowBytes) return {};
    return {bits + std::ptrdiff_t{row - top} * rowBytes + pixel / 8,
            static_cast<std::size_t>(rowBytes - pixel / 8)};
  }
};

// Copies the pixels whose bit is set and leaves the bytes of all others.
inline void CopyMasked(const u8* from, u8* to, int pixelBytes, int count,
                       std::span<const u8> mask) {
  const int covered = static_cast<int>(std::min<std::size_t>(mask.size() * 8, count));
  const auto isSet = [mask](int x) { return mask[x >> 3] >> (7 - (x & 7)) & 1; };
  for (int x = 0; x < covered; ++x) {
    const int first = x;
    while (x < covered && isSet(x)) ++x;
    std::memcpy(to + first * pixelBytes, from + first * pixelBytes, (x - first) * pixelBytes);
  }
}

}  // namespace pixels
