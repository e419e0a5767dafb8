/*
 * Tests the conversion of both formats by known pixels, by comparison with the formulas and by the
 * limits of the buffers. Convert and ConvertSingly send the same pixels through DrawComponentVideo
 * in different shapes, so that the vector and the plain code can be held against each other.
 */
#include "codecs/raw/component_video.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace raw {
namespace {

using Bytes = std::vector<u8>;

// A row of pixels. Groups of four take the vector road, the rest of a row the plain road.
Bytes Convert(FourCC format, const Bytes& pixels) {
  const i32 size = static_cast<i32>(pixels.size());
  Bytes result(pixels.size());
  EXPECT_EQ(DrawComponentVideo({format, size / 4, 1, size}, pixels, result.data(), size), kSuccess);
  return result;
}

// Makes each pixel a row of its own. With a width of 1 there is never a group of four, so all
// pixels take the plain road.
Bytes ConvertSingly(FourCC format, const Bytes& pixels) {
  const i32 count = static_cast<i32>(pixels.size()) / 4;
  Bytes result(pixels.size());
  EXPECT_EQ(DrawComponentVideo({format, 1, count, 4}, pixels, result.data(), 4), kSuccess);
  return result;
}

TEST(ComponentVideo, ConvertsKnownPixels) {
  struct Case {
    FourCC format;
    Bytes from, to;
  };
  // In the third case luma 100 gives 116.4, blue is 72 and red is -78 from neutral. Red comes to
  // -8.1 and is clamped to 0, green to 151.6 and is cut to 0x97, blue to 261.7 and is clamped to
  // 0xFF.
  const Case cases[] = {
      {'r408', {255, 219, 128, 128}, {255, 254, 254, 254}},
      {'r408', {255, 0, 128, 128}, {255, 0, 0, 0}},
      {'r408', {128, 100, 200, 50}, {0x80, 0x00, 0x97, 0xFF}},
      {'r408', {1, 110, 128, 128}, {1, 0x80, 0x80, 0x80}},
      {'v408', {0x40, 0x10, 0xC0, 0xEB}, {0xFF, 0x00, 0x40, 0xC0}},
      {'v408', {1, 5, 2, 16}, {0, 0, 1, 2}},
      {'v408', {1, 255, 2, 125}, {127, 239, 1, 2}},
  };
  for (const Case& c : cases) EXPECT_EQ(Convert(c.format, c.from), c.to);
}

// Every luma and colour difference there is, against BT.601 in double precision.
TEST(ComponentVideo, FollowsTheStandardForEveryColour) {
  Bytes row(256 * 4);
  for (int luma = 0; luma < 256; ++luma) {
    for (int blue = 0; blue < 256; ++blue) {
      for (int red = 0; red < 256; ++red) {
        // Alpha changes along the row as well. Only the comparison of both roads covers it; the
        // loop over expected looks at the three colours.
        const int pixel[4] = {luma ^ red, luma, blue, red};
        std::copy_n(pixel, 4, &row[red * 4]);
      }
      const Bytes drawn = Convert('r408', row);
      ASSERT_EQ(drawn, ConvertSingly('r408', row));
      for (int red = 0; red < 256; ++red) {
        const double y = luma * 255.0 / 219;
        const double b = (blue - 128) * 255.0 / 224, r = (red - 128) * 255.0 / 224;
        const double expected[] = {y + 1.402 * r, y - 0.344136 * b - 0.714136 * r, y + 1.772 * b};
        for (int i = 0; i < 3; ++i) {
          // Cut off, so up to 1 below; the weights are the standard's in single precision.
          const double miss = std::clamp(expected[i], 0.0, 255.0) - drawn[red * 4 + 1 + i];
          if (miss < -0.01 || miss > 1.01) FAIL() << luma << ' ' << blue << ' ' << red;
        }
      }
    }
  }
}

TEST(ComponentVideo, StretchesAlphaToTheNearestLevel) {
  Bytes row(256 * 4);
  // Luma is byte 1 and alpha byte 3 of a 'v408' pixel; they come out as bytes 1 and 0.
  for (int i = 0; i < 256; ++i) row[i * 4 + 1] = row[i * 4 + 3] = static_cast<u8>(i);
  const Bytes drawn = Convert('v408', row);
  EXPECT_EQ(drawn, ConvertSingly('v408', row));
  for (int i = 0; i < 256; ++i) {
    EXPECT_EQ(drawn[i * 4], std::lround(std::clamp((i - 16) * 255.0 / 219, 0.0, 255.0))) << i;
    EXPECT_EQ(drawn[i * 4 + 1], std::max(i - 16, 0));
  }
}

TEST(ComponentVideo, LeavesPaddingAndRefusesShortData) {
  // Rows are 7 bytes apart and a pixel takes 4, so the second row ends at byte 11, the exact
  // length of the frame. The three nines are padding.
  const Picture picture{'v408', 1, 2, 7};
  const Bytes frame{1, 16, 2, 235, 9, 9, 9, 3, 17, 4, 235};
  Bytes drawn(10, 0xEE);
  ASSERT_EQ(DrawComponentVideo(picture, frame, drawn.data(), 6), kSuccess);
  // The destination rows are 6 bytes apart; the two bytes between them keep their marker.
  EXPECT_EQ(drawn, (Bytes{255, 0, 1, 2, 0xEE, 0xEE, 255, 1, 3, 4}));
  const Bytes cut(frame.begin(), frame.end() - 1);
  EXPECT_EQ(DrawComponentVideo(picture, cut, drawn.data(), 6), kDamagedData);
  // A row of 3 bytes cannot hold a pixel of 4.
  EXPECT_EQ(DrawComponentVideo({'v408', 1, 2, 3}, frame, drawn.data(), 6), kDamagedData);
}

}  // namespace
}  // namespace raw
