#pragma once

#include "codecs/macroblocks/plane.h"
#include "support/byte_order.h"

namespace macroblocks {

enum class SourceFormat : u8 {
  kArgb,    // A R G B
  kRgb,     // R G B
  kRgb555,  // one big-endian word, red at the top
  kYuvs,    // Y0 Cb Y1 Cr for two pixels; a row of odd width holds the whole last pair
  kYuvu,    // the same with signed chroma
};

constexpr bool IsYuv(SourceFormat format) {
  return format == SourceFormat::kYuvs || format == SourceFormat::kYuvu;
}

// The bytes of a row that are read.
constexpr int BytesOfRow(SourceFormat format, int width) {
  if (IsYuv(format)) return (width + 1) / 2 * 4;
  return width * (format == SourceFormat::kArgb ? 4 : format == SourceFormat::kRgb ? 3 : 2);
}

// A frame as a compressor gets it, at least 1 x 1.
struct SourcePixels {
  SourceFormat format = SourceFormat::kArgb;
  Rows<const u8> bytes;
  int width = 0, height = 0;
};

struct Rgb {
  u8 red, green, blue;
};

// Pixel x of a row in one of the RGB formats. Five bits are widened with zeros.
template <SourceFormat Format>
Rgb RgbAt(const u8* row, int x) {
  static_assert(!IsYuv(Format));
  if constexpr (Format == SourceFormat::kArgb) {
    const u32 pixel = LoadLittle<u32>(row + 4 * x);
    return {static_cast<u8>(pixel >> 8), static_cast<u8>(pixel >> 16),
            static_cast<u8>(pixel >> 24)};
  } else if constexpr (Format == SourceFormat::kRgb) {
    return {row[3 * x], row[3 * x + 1], row[3 * x + 2]};
  } else {
    const int word = row[2 * x] << 8 | row[2 * x + 1];
    return {static_cast<u8>(word >> 7 & 0xF8), static_cast<u8>(word >> 2 & 0xF8),
            static_cast<u8>(word << 3)};
  }
}

}  // namespace macroblocks
