/*
 * Works out the frame rate a level allows from a table of its macroblock limits.
 */
#include "export/video/level_limits.h"

#include <algorithm>
#include <iterator>

#include "support/numbers.h"

namespace exporting {
namespace {

struct Level {
  u32 code, frameMacroblocks, macroblocksPerSecond;
};

// MaxFS and MaxMBPS of ITU-T H.264, table A-1.
constexpr Level kLevels[] = {
    {10, 99, 1485},     {kLevel1b, 99, 1485}, {11, 396, 3000},     {12, 396, 6000},
    {13, 396, 11880},   {20, 396, 11880},     {21, 792, 19800},    {22, 1620, 20250},
    {30, 1620, 40500},  {31, 3600, 108000},   {32, 5120, 216000},  {40, 8192, 245760},
    {41, 8192, 245760}, {42, 8704, 522240},   {50, 22080, 589824}, {51, 36864, 983040},
};

}  // namespace

Fixed MaxFrameRateForLevel(u32 level, u32 width, u32 height) {
  // Sides round up to whole macroblocks of 16 pixels: 1920 by 1080 makes 120 * 68 = 8160, which
  // fits the 8192 of level 40.
  const i64 macroblocks = (i64{width} + 15) / 16 * ((i64{height} + 15) / 16);
  const Level* const limits = std::ranges::find(kLevels, level, &Level::code);
  if (limits == std::end(kLevels) || macroblocks == 0 || macroblocks > limits->frameMacroblocks)
    return 0;
  // Shifted before the division to keep the fraction: 245760 / 8160 is about 30.12.
  return Saturate<Fixed>((i64{limits->macroblocksPerSecond} << 16) / macroblocks);
}

}  // namespace exporting
