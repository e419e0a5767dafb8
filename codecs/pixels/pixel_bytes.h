#pragma once

#include <span>

#include "support/types.h"

namespace pixels {

// Reverses the bytes of each pixel. Both spans hold whole pixels of 2, 3 or 4 bytes and are equally
// long.
void ReversePixelBytes(std::span<const u8> pixels, std::size_t pixelBytes, std::span<u8> reversed);

// The same, a byte at a time: the yardstick of the one above, which it also serves for the ends.
namespace plain {
void ReversePixelBytes(std::span<const u8> pixels, std::size_t pixelBytes, std::span<u8> reversed);
}

}  // namespace pixels
