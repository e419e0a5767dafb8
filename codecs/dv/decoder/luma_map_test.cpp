/*
 * Checks samples on both sides of each limit, with and without a curve, against fixed levels.
 */
#include "codecs/dv/decoder/luma_map.h"

#include <gtest/gtest.h>

namespace dv {
namespace {

TEST(DvLumaMap, KeepsPixelsInTheirRange) {
  struct Case {
    PixelFormat format;
    f64 gamma;
    std::array<i16, 9> levels;
  };
  const std::array<i16, 9> samples{-400, -1, 0, 16, 126, 235, 255, 256, 511};
  for (const Case& c : {
           // With gamma 2 the sample 126 becomes 110 * 110 / 219 + 16 = 71.25, rounded to 71.
           Case{PixelFormat::k2vuy, 1, {1, 1, 1, 16, 126, 235, 254, 254, 254}},
           Case{PixelFormat::kR408, 1, {1, 1, 0, 0, 110, 219, 238, 239, 239}},
           Case{PixelFormat::k2vuy, 2, {1, 1, 11, 16, 71, 235, 254, 254, 254}},
       }) {
    std::array<i16, 9> levels = samples;
    LumaMap(c.format, c.gamma).Apply(levels);
    EXPECT_EQ(levels, c.levels);
  }
}

}  // namespace
}  // namespace dv
