/*
 * Checks the row converters directly, without bands or scaling. Fixed pixels pin down the byte
 * order, the clamping and the pairs of formats that are refused. Random rows are then converted
 * both as a whole and pixel by pixel, so the vector code is measured against the plain loop, and a
 * last test counts the values of the dither matrix.
 */
#include "codecs/raw/deep_converter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <vector>

#include "codecs/pixels/format.h"
#include "codecs/raw/format.h"

namespace raw {
namespace {

// The plain loops read a dither value for each pixel even when undithered, so they need a real
// array and not null.
constexpr i16 kNoDither[kDeepDitherSize] = {};

int PixelBytes(FourCC format) {
  return std::max(pixels::BytesPerPixel(format), BytesPerPixel(format));
}

std::vector<u8> Convert(FourCC source, FourCC destination, const std::vector<u8>& pixels,
                        const i16* dither = nullptr) {
  // The pixel count follows from the bytes given, so the source must have a size above zero. An
  // empty result stands for a pair without a converter.
  const int count = static_cast<int>(pixels.size()) / BytesPerPixel(source);
  std::vector<u8> result(static_cast<std::size_t>(count * PixelBytes(destination)));
  const DeepRowConverter convert = PickDeepRowConverter(source, destination, dither != nullptr);
  if (convert == nullptr) return {};
  convert(pixels.data(), result.data(), count, dither != nullptr ? dither : kNoDither);
  return result;
}

TEST(DeepConverter, WritesHighBytesInTheDestinationsOrder) {
  const std::vector<u8> gray{0x12, 0x34};
  const std::vector<u8> grayAlpha{0x80, 0x00, 0x40, 0xFF};
  const std::vector<u8> rgb{0x12, 0x34, 0xAB, 0xCD, 0xFF, 0xFF};
  const std::vector<u8> argb{0x80, 0x00, 0x00, 0xFF, 0xFF, 0x00, 0x7F, 0xFF};
  struct Case {
    FourCC source, destination;
    std::vector<u8> pixel, expected;
  };
  // The low bytes are cut off, not rounded: 0x40FF gives 0x40 and 0xABCD gives 0xAB. Gray is
  // inverted as well, 255 - 0x12 = 0xED.
  const Case cases[] = {
      {'b16g', 8, gray, {0xED}},
      {'b16g', 40, gray, {0xED}},
      {'b16g', 'b16g', gray, gray},
      {'b32a', 32, grayAlpha, {0x80, 0x40, 0x40, 0x40}},
      {'b32a', 'ABGR', grayAlpha, {0x80, 0x40, 0x40, 0x40}},
      {'b32a', 'BGRA', grayAlpha, {0x40, 0x40, 0x40, 0x80}},
      {'b32a', 'RGBA', grayAlpha, {0x40, 0x40, 0x40, 0x80}},
      {'b32a', '24BG', grayAlpha, {0x40, 0x40, 0x40}},
      {'b32a', 'b32a', grayAlpha, grayAlpha},
      {'b48r', 32, rgb, {0xFF, 0x12, 0xAB, 0xFF}},
      {'b48r', 'BGRA', rgb, {0xFF, 0xAB, 0x12, 0xFF}},
      {'b48r', 'ABGR', rgb, {0xFF, 0xFF, 0xAB, 0x12}},
      {'b48r', 'RGBA', rgb, {0x12, 0xAB, 0xFF, 0xFF}},
      {'b48r', '24BG', rgb, {0x12, 0xAB, 0xFF}},
      {'b48r', 'b48r', rgb, rgb},
      {'b64a', 32, argb, {0x80, 0x00, 0xFF, 0x7F}},
      {'b64a', 'BGRA', argb, {0x7F, 0xFF, 0x00, 0x80}},
      {'b64a', 'ABGR', argb, {0x80, 0x7F, 0xFF, 0x00}},
      {'b64a', 'RGBA', argb, {0x00, 0xFF, 0x7F, 0x80}},
      {'b64a', '24BG', argb, {0x00, 0xFF, 0x7F}},
      {'b64a', 'b64a', argb, argb},
      // Pairs that can't be drawn.
      {'b16g', 32, gray, {}},
      {'b32a', 40, grayAlpha, {}},
      {'b48r', 'b64a', rgb, {}},
      {'b64a', 16, argb, {}},
      {'rgb ', 32, argb, {}},
  };
  for (const Case& c : cases) {
    // A source that isn't a deep format has no pixel size, and Convert would divide by it, so the
    // picker is asked directly.
    if (BytesPerPixel(c.source) == 0) {
      EXPECT_EQ(PickDeepRowConverter(c.source, c.destination, false), nullptr);
      continue;
    }
    EXPECT_EQ(Convert(c.source, c.destination, c.pixel), c.expected) << c.source << c.destination;
  }
}

TEST(DeepConverter, DitheringClampsAndSparesTheAddedAlpha) {
  const i16 up = 127, down = -127;
  // One pixel needs one dither value, so the address of a single number will do. 0x8081 + 127 is
  // 0x8100 and just reaches 0x81, 0xFF80 + 127 is exactly 0xFFFF, and 0xFFFF is clamped.
  EXPECT_EQ(Convert('b64a', 32, {0xFF, 0xFF, 0, 0, 0x80, 0x81, 0xFF, 0x80}, &up),
            (std::vector<u8>{0xFF, 0, 0x81, 0xFF}));
  // The other way, 0x807E - 127 is 0x7FFF and falls to 0x7F, 0x007F - 127 is exactly 0, and 0 is
  // clamped.
  EXPECT_EQ(Convert('b64a', 32, {0xFF, 0xFF, 0, 0, 0x80, 0x7E, 0, 0x7F}, &down),
            (std::vector<u8>{0xFF, 0, 0x7F, 0}));
  EXPECT_EQ(Convert('b48r', 32, {0, 0, 0x80, 0, 0xFF, 0xFF}, &down),
            (std::vector<u8>{0xFF, 0, 0x7F, 0xFF}));
  // Undithered, 0x8000 would give 255 - 0x80 = 0x7F. The result 0x80 shows that the matrix starts
  // with a value below zero.
  EXPECT_EQ(Convert('b16g', 40, {0x80, 0x00}, kDeepDitherMatrix[0]), (std::vector<u8>{0x80}));
  EXPECT_EQ(Convert('b16g', 'b16g', {0x80, 0x00}, &up), (std::vector<u8>{0x80, 0x00}));
}

// Groups of pixels take the vector road, single ones the plain road.
TEST(DeepConverter, ConvertsGroupsAsItConvertsSinglePixels) {
  std::mt19937 random(1);
  for (const FourCC source : {'b16g', 'b32a', 'b48r', 'b64a'}) {
    const int sourceBytes = BytesPerPixel(source);
    for (const FourCC destination : {40, 32, 'BGRA', 'ABGR', 'RGBA', '24BG'}) {
      for (const bool dithered : {false, true}) {
        const DeepRowConverter convert = PickDeepRowConverter(source, destination, dithered);
        // Gray sources have no colour destinations and colour sources no gray one; those pairs are
        // passed over.
        if (convert == nullptr) continue;
        for (int count = 1; count <= kDeepDitherSize; ++count) {
          std::vector<u8> pixels(static_cast<std::size_t>(count * sourceBytes));
          // About a quarter of the bytes are forced to 0 or 0xFF, so that sums beyond both ends of
          // the range turn up often.
          for (u8& byte : pixels) byte = random() % 4 == 0 ? 0xFF * (random() & 1) : random();
          // Each count takes another row of the matrix.
          const i16* const dither = kDeepDitherMatrix[count - 1];
          const int bytes = PixelBytes(destination);
          std::vector<u8> together(static_cast<std::size_t>(count * bytes)), single(together);
          convert(pixels.data(), together.data(), count, dither);
          for (int x = 0; x < count; ++x)
            convert(&pixels[x * sourceBytes], &single[x * bytes], 1, dither + x);
          // A call for one pixel is too short for a group of four and runs the plain loop. It gets
          // the dither value of its column, so any difference lies in the vector code or in its
          // handover of the last pixels.
          ASSERT_EQ(together, single) << source << " to " << destination << ", " << count;
        }
      }
    }
  }
}

TEST(DeepDitherMatrix, SpreadsItsValuesEvenly) {
  std::map<int, int> expected, found;
  // The values run from -127 to 127. As 4096 is 16 * 255 + 16, each of the 255 values appears 16
  // or 17 times; where they stand in the matrix isn't checked.
  for (int i = 0; i < 4096; ++i) ++expected[i * 255 / 4096 - 127];
  for (const auto& row : kDeepDitherMatrix)
    for (const i16 value : row) ++found[value];
  EXPECT_EQ(found, expected);
}

}  // namespace
}  // namespace raw
