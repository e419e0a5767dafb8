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
int BitsPerPixel(FourCC format);

// A row's bytes from its first pixel on; formats that share chroma between two pixels count both.
u32 RowLength(FourCC format, i32 width);

// The colours of an indexed format, as 256 entries.
using Palette = std::vector<Argb>;

void ReadPixelRow(FourCC format, const u8* row, std::span<Argb> pixels, const Palette& palette);
void WritePixelRow(FourCC format, std::span<const Argb> pixels, u8* row, const Palette& palette);
