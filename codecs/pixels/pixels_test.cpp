/*
 * Checks the packing of colours against the bytes each format has in memory, and the masked copy
 * against a buffer filled with a marker value.
 */
#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "codecs/pixels/format.h"
#include "codecs/pixels/mask.h"

namespace pixels {
namespace {

TEST(Pixels, PackInTheByteOrderOfTheirFormat) {
  struct Case {
    FourCC format;
    std::vector<u8> bytes;
  };
  // The colour below has red 0x0F, green 0x17 and blue 0x40. Five bits leave 1, 2 and 8, so the
  // 555 word is 0x0448; six bits of green leave 5, so the 565 word is 0x08A8.
  const Case cases[] = {
      {k555, {0x04, 0x48}},  // 00001 00010 01000 under a zero bit
      {kLittle555, {0x48, 0x04}},
      {kLittle565, {0xA8, 0x08}},  // 00001 000101 01000
      {kRgb, {0x0F, 0x17, 0x40}},
      {kBgr, {0x40, 0x17, 0x0F}},
      {kArgb, {0x99, 0x0F, 0x17, 0x40}},
      {kBgra, {0x40, 0x17, 0x0F, 0x99}},
      {kAbgr, {0x99, 0x40, 0x17, 0x0F}},
      {kRgba, {0x0F, 0x17, 0x40, 0x99}},
  };
  for (const Case& c : cases) {
    std::array<u8, 4> bytes;
    StoreLittle(bytes.data(), PackPixel(c.format, {0x99, 0x0F, 0x17, 0x40}));
    ASSERT_EQ(BytesPerPixel(c.format), static_cast<int>(c.bytes.size()));
    // StoreLittle wrote four bytes; only those that belong to the pixel are compared.
    EXPECT_EQ(std::vector<u8>(bytes.begin(), bytes.begin() + c.bytes.size()), c.bytes) << c.format;
  }
}

TEST(Pixels, MaskedCopyTouchesOnlyPixelsWithASetBit) {
  const std::vector<u8> from{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};
  const std::vector<u8> mask{0b01000001, 0b01000000};  // pixels 1, 7 and 9 of ten
  std::vector<u8> to(20, 0xEE);
  // The mask has 16 bits but the count is 10, so the count ends the copy.
  CopyMasked(from.data(), to.data(), 2, 10, mask);
  EXPECT_EQ(to, (std::vector<u8>{0xEE, 0xEE, 3,    4,    0xEE, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE,
                                 0xEE, 0xEE, 0xEE, 0xEE, 15,   16,   0xEE, 0xEE, 19,   20}));
}

}  // namespace
}  // namespace pixels
