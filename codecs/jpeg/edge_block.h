#pragma once

#include "codecs/jpeg/mcu_input.h"

namespace jpeg {

// The pixels of an MCU that crosses the right or the lower edge of the picture: up to 16 rows of 16
// pixels.
struct EdgeBlock {
  static constexpr int kRowBytes = 64;
  u8 rows[16][kRowBytes];
};

// Copies the columns and rows that the picture has, from 1 to 16 each, and repeats the last ones.
void FillEdgeBlock(SourceFormat format, const u8* pixels, std::ptrdiff_t rowBytes, int columns,
                   int rows, EdgeBlock& edge);

}  // namespace jpeg
