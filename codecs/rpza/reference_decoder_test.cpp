#include <gtest/gtest.h>

#include "codecs/rpza/reference_decoder_testing.h"

namespace {

using namespace rpza_reference;

// Each frame worked out by hand from the format.
TEST(RpzaReference, DrawsEveryKindOfElement) {
  constexpr Colour red{31, 0, 0}, blue{0, 0, 31}, white{31, 31, 31}, old{1, 2, 3};
  constexpr Colour nearBlue{7, 0, 23}, nearRed{23, 0, 7};

  Picture picture(10, 4, old);
  const std::vector<u8> frame{0xE1, 0,    0,    16,                            //
                              0x7C, 0x00, 0x80, 0x1F, 0x1B, 0xE4, 0x55, 0xAA,  // four colours
                              0x80,                                            // skip
                              0xA0, 0x7F, 0xFF};                               // one colour
  EXPECT_EQ(Decode(frame, Components::kFiveBits, picture), "");
  const Colour rows[4][4] = {{blue, nearBlue, nearRed, red},
                             {red, nearRed, nearBlue, blue},
                             {nearBlue, nearBlue, nearBlue, nearBlue},
                             {nearRed, nearRed, nearRed, nearRed}};
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 10; ++x)
      EXPECT_EQ(picture.At(x, y), x < 4 ? rows[y][x] : x < 8 ? old : white) << x << ", " << y;

  std::vector<u8> sixteen{0xE1, 0, 0, 36};
  for (int pixel = 0; pixel < 16; ++pixel)
    sixteen.insert(sixteen.end(), {0, static_cast<u8>(pixel)});
  Picture small(4, 4);
  EXPECT_EQ(Decode(sixteen, Components::kEightBits, small), "");
  for (int pixel = 0; pixel < 16; ++pixel)
    EXPECT_EQ(small.pixels[pixel], (Colour{0, 0, pixel * 8}));
}

TEST(RpzaReference, NamesTheFaultOfABadFrame) {
  const std::vector<u8> bad[] = {
      {0xE1, 0, 0},                    // cut header
      {0xE0, 0, 0, 5, 0x80},           // another kind of header
      {0xE1, 0, 0, 6, 0x80},           // wrong size
      {0xE1, 0, 0, 5, 0x81},           // a run of two blocks in a row of one
      {0xE1, 0, 0, 6, 0x80, 0x80},     // more than the picture
      {0xE1, 0, 0, 6, 0xA0, 0x12},     // cut element
      {0xE1, 0, 0, 8, 0xE1, 0, 0, 4},  // no element
  };
  for (const std::vector<u8>& frame : bad) {
    Picture picture(4, 4);
    EXPECT_NE(Decode(frame, Components::kFiveBits, picture), "") << frame.size();
  }
}

}  // namespace
