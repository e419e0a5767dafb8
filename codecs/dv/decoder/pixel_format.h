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

constexpr std::optional<PixelFormat> PixelFormatOf(FourCC code) {
  switch (code) {
    case '2vuy':
      return PixelFormat::k2vuy;
    case 'yuvs':
      return PixelFormat::kYuvs;
    case 'v408':
      return PixelFormat::kV408;
    case 'r408':
      return PixelFormat::kR408;
    default:
      return std::nullopt;
  }
}

constexpr int BytesPerPixel(PixelFormat format) {
  return format == PixelFormat::k2vuy || format == PixelFormat::kYuvs ? 2 : 4;
}

}  // namespace dv
