/*
 * Checks the conversion on small frames with their expected bytes spelled out, then the byte
 * reversal beneath it against its plain form. Convert reports a refusal as an empty vector, which
 * can't be mistaken for a result because no test hands it an empty frame.
 */
#include "codecs/raw/raw_rgb_order.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "codecs/pixels/pixel_bytes.h"

namespace raw {
namespace {

using Bytes = std::vector<u8>;

Bytes Convert(const Bytes& frame, const RawFrameLayout& layout) {
  Bytes output(frame.size());
  return TranscodeRgbuToRaw(frame, layout, output) ? output : Bytes{};
}

TEST(RawRgbOrder, TurnsRowsAndPixelBytesAround) {
  // Two padding bytes a row travel with it, a byte behind the last row stays.
  EXPECT_EQ(Convert({1, 2, 3, 4, 5, 6, 90, 91, 11, 12, 13, 14, 15, 16, 92, 93, 99}, {2, 2, 24}),
            Bytes({13, 12, 11, 16, 15, 14, 92, 93, 3, 2, 1, 6, 5, 4, 90, 91, 99}));
  // At depth 16 the two bytes of a pixel change places along with the rows. Depth 40 below means
  // 40 - 32 = 8 bits of gray and gives the same bytes as depth 8.
  EXPECT_EQ(Convert({0x7C, 0, 1, 2}, {1, 2, 16}), Bytes({2, 1, 0, 0x7C}));
  EXPECT_EQ(Convert({1, 2, 3, 4}, {1, 1, 32}), Bytes({4, 3, 2, 1}));
  EXPECT_EQ(Convert({1, 2, 3, 4}, {2, 2, 8}), Bytes({3, 4, 1, 2}));
  EXPECT_EQ(Convert({1, 2, 3, 4}, {2, 2, 40}), Bytes({3, 4, 1, 2})) << "8-bit gray";
}

TEST(RawRgbOrder, RefusesFramesThatCannotHoldThePicture) {
  // Two rows share 11 bytes as 5 each, too few for 2 pixels of 3 or 4 bytes. Thirteen rows get 0
  // bytes each, which is refused even at width 0.
  for (const RawFrameLayout& layout : {RawFrameLayout{2, 2, 24},
                                       {13, 1, 8},
                                       {2, 2, 32},
                                       {1, 0, 8},
                                       {1, -1, 8},
                                       {-1, 1, 8},
                                       {0, 13, 8}})
    EXPECT_TRUE(Convert(Bytes(11), layout).empty())
        << layout.width << " x " << layout.height << " x " << layout.depth;
}

TEST(PixelBytes, MatchesThePlainForm) {
  for (const std::size_t pixelBytes : {2, 3, 4})
    for (std::size_t count = 0; count < 40; ++count) {
      Bytes frame(pixelBytes * count), expected(frame.size()), reversed(frame.size());
      // There are at most 4 * 39 = 156 bytes, so no value repeats within a frame and a misplaced
      // byte shows.
      std::iota(frame.begin(), frame.end(), u8{1});
      pixels::plain::ReversePixelBytes(frame, pixelBytes, expected);
      pixels::ReversePixelBytes(frame, pixelBytes, reversed);
      EXPECT_EQ(reversed, expected);
    }
}

}  // namespace
}  // namespace raw
