#pragma once

#include <optional>

#include "support/types.h"

namespace dv {

// The pixels that the decoder writes, by their bytes; A is opaque.
enum class PixelFormat : u8 {
  k2vuy,  // Cb Y Cr Y: two pixels
  kYuvs,  // Y Cb Y Cr
  kV408,  // Cb Y Cr A
  kR408,  // A Y Cb Cr, with luma counted from black on
};

constexpr int BytesPerPixel(PixelFormat format) {
  return format == PixelFormat::k2vuy || format == PixelFormat::kYuvs ? 2 : 4;
}

}  // namespace dv
