#pragma once

#include <cstring>

#include "support/types.h"

namespace pixels {

// Copies the pixels whose bit is set in the mask, which has one bit a pixel, the highest bit of a
// byte first. The bytes of all others stay. Reads only the mask bytes that hold a pixel's bit.
template <int kPixelBytes>
void CopyMasked(const u8* from, u8* to, int count, const u8* mask) {
  for (int x = 0; x < count; ++x) {
    if (mask[x >> 3] >> (7 - (x & 7)) & 1)
      std::memcpy(to + x * kPixelBytes, from + x * kPixelBytes, kPixelBytes);
  }
}

}  // namespace pixels
