#pragma once

#include "codecs/zigzag.h"

// Scan order and quantisation of IEC 61834-2, for encoder and decoder.
namespace dv {

enum class DctMode : u8 { k88, k248 };

using Scan = std::array<u8, 64>;

// For each DctMode the raster index (vertical frequency x 8 + horizontal frequency) of the
// coefficient at every scan position. In 2-4-8 mode rows 0-3 hold the sum and rows 4-7 the
// difference of the two fields.
inline constexpr Scan kScan[2] = {
    kZigzag, {0,  32, 1, 33, 8,  40, 2,  34, 9,  41, 16, 48, 24, 56, 17, 49,  //
              10, 42, 3, 35, 4,  36, 11, 43, 18, 50, 25, 57, 26, 58, 19, 51,  //
              12, 44, 5, 37, 6,  38, 13, 45, 20, 52, 27, 59, 28, 60, 21, 53,  //
              14, 46, 7, 39, 15, 47, 22, 54, 29, 61, 30, 62, 23, 55, 31, 63}};

constexpr Scan Inverse(const Scan& scan) {
  Scan inverse{};
  for (u8 position = 0; position < 64; ++position) inverse[scan[position]] = position;
  return inverse;
}

// The scan position of every raster index.
inline constexpr Scan kScanPosition[2] = {Inverse(kScan[0]), Inverse(kScan[1])};

// The AC coefficients form four areas, each with a quantiser step of its own.
inline constexpr int kAreas = 4;
inline constexpr u8 kAreaStart[kAreas + 1] = {1, 6, 21, 43, 64};  // scan positions

constexpr int AreaOf(int scanPosition) {
  int area = 0;
  while (scanPosition >= kAreaStart[area + 1]) ++area;
  return area;
}

// A quantisation pattern gives the step of each area as a power of 2.
inline constexpr int kQuantPatterns = 13;
inline constexpr u8 kQuantShifts[kQuantPatterns][kAreas] = {
    {0, 0, 0, 0}, {0, 0, 0, 1}, {0, 0, 1, 1}, {0, 1, 1, 2}, {1, 1, 1, 1},
    {1, 1, 1, 2}, {1, 1, 2, 2}, {1, 2, 2, 3}, {2, 2, 3, 3}, {2, 3, 3, 4},
    {3, 3, 4, 4}, {3, 4, 4, 5}, {4, 4, 5, 5}};

// The pattern that a block's class and its macroblock's quantisation number (QNO) select.
inline constexpr u8 kQuantPattern[4][16] = {{7, 7, 6, 6, 3, 3, 2, 2, 1, 0, 0, 0, 0, 0, 0, 0},
                                            {9, 8, 8, 7, 7, 6, 6, 3, 3, 2, 2, 1, 0, 0, 0, 0},
                                            {10, 10, 9, 9, 8, 8, 7, 7, 6, 6, 3, 3, 2, 2, 1, 0},
                                            {12, 11, 11, 10, 10, 9, 9, 8, 8, 7, 7, 6, 6, 5, 4, 4}};

}  // namespace dv
