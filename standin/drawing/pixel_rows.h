#pragma once

#include <span>
#include <vector>

#include "host/image_records.h"

// Every pixel format that this host converts is read into and written from rows of this one.
struct Argb {
  u8 alpha, red, green, blue;
  bool operator==(const Argb&) const = default;
};

// 0 for a format that the host does not convert.
constexpr int BitsPerPixel(FourCC format) {
  switch (format) {
    case 1:
    case 2:
    case 4:
    case 8:
    case 16:
    case 24:
    case 32:
      return static_cast<int>(format);
    case 40:
      return 8;
    case 'L555':
    case 'L565':
    case 'yuvs':
    case 'yuvu':
    case '2vuy':
    case 'b16g':
      return 16;
    case '24BG':
      return 24;
    case 'BGRA':
    case 'ABGR':
    case 'RGBA':
    case 'v408':
    case 'r408':
    case 'b32a':
      return 32;
    case 'b48r':
      return 48;
    case 'b64a':
      return 64;
    default:
      return 0;
  }
}

constexpr bool IsIndexed(FourCC format) { return format <= 8; }
constexpr bool SharesChroma(FourCC format) {
  return format == 'yuvs' || format == 'yuvu' || format == '2vuy';
}
constexpr bool IsYcbcr(FourCC format) {
  return SharesChroma(format) || format == 'v408' || format == 'r408';
}

// The format of pictures of a description's depth: grays of fewer than 8 bits are indices.
constexpr FourCC FormatOfDepth(i32 depth) { return depth > 32 && depth < 40 ? depth - 32 : depth; }

// A row's bytes from its first pixel on; formats that share chroma between two pixels count both.
u32 RowLength(FourCC format, i32 width);

// The colours of an indexed format, as 256 entries.
using Palette = std::vector<Argb>;
class PaletteSearch;

// Only indexed formats use the palette. Samples of 16 bits keep their upper 8.
void ReadPixelRow(FourCC format, const u8* row, std::span<Argb> pixels, const Palette& palette);
void WritePixelRow(FourCC format, std::span<const Argb> pixels, u8* row, PaletteSearch* palette);
