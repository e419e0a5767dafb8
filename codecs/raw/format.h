#pragma once

#include "support/types.h"

// Pictures that are stored as plain rows of pixels. Samples of 16 bits are big-endian; pixels
// follow one another without gaps.
namespace raw {

enum Format : FourCC {
  kGray16 = 'b16g',       // gray
  kGrayAlpha16 = 'b32a',  // alpha, gray
  kRgb16 = 'b48r',        // red, green, blue
  kArgb16 = 'b64a',       // alpha, red, green, blue

  // 8 bits a sample. Colour differences are zero at 128.
  kR408 = 'r408',  // alpha, luma (black 0, white 219), blue difference, red difference
  kV408 = 'v408',  // blue difference, luma (black 16, white 235), red difference, alpha (16 to 235)
};

// 0 for any other format.
constexpr i32 BytesPerPixel(FourCC format) {
  switch (format) {
    case kGray16:
      return 2;
    case kGrayAlpha16:
    case kR408:
    case kV408:
      return 4;
    case kRgb16:
      return 6;
    case kArgb16:
      return 8;
    default:
      return 0;
  }
}

struct Picture {
  FourCC format;
  i32 width, height;
  i32 rowBytes;  // from one row to the next

  // The bytes from the first pixel to the last one; 0 when there is none, or when the rows are
  // shorter than their pixels.
  constexpr i64 Size() const {
    const i64 pixels = i64{width} * BytesPerPixel(format);
    if (height < 1 || pixels < 1 || rowBytes < pixels) return 0;
    return i64{rowBytes} * (height - 1) + pixels;
  }

  constexpr bool IsIn(i64 dataSize) const { return Size() != 0 && Size() <= dataSize; }
};

}  // namespace raw
