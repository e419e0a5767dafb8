/*
 * Checks copies between pixel maps, and the palette search that indexed maps need, against results
 * worked out another way: means from a plain sum over the whole source, nearest entries from
 * trying each one, a turned picture from an unturned copy. Most tests fill an Offscreen, copy it
 * and compare single pixels, going through InColours where the target is packed or indexed.
 * Rectangles are written top, left, bottom, right, while worlds are made by width, then height.
 */
#include <algorithm>
#include <random>

#include "standin/drawing/palette_search.h"
#include "standin/drawing/transforms.h"
#include "standin/images/images_testing.h"

namespace {

using PixelCopying = HostImages;

TEST_F(PixelCopying, AnOddWidthOfSharedChromaEndsInItsOwnColour) {
  const Rect all{0, 0, 2, 5};
  for (const FourCC format : {'yuvs', '2vuy', 'yuvu'}) {
    const Offscreen pairs = NewWorld(format, 5, 2);
    // The fifth pixel has a pair to itself, so its chroma must not be mixed with anything from
    // beyond the row.
    Copy(NewPlainWorld(5, 2, Gray(128)), all, pairs, all);
    const Pixel last = PixelAt(InColours(pairs), 4, 1);
    for (int i = 1; i < 4; ++i) EXPECT_NEAR(last[i], 128, 1) << format;
  }
}

TEST_F(PixelCopying, PixelsMoveWithinTheirMapInEveryDirection) {
  // Source and target overlap in all nine moves, so a copy with one fixed order of rows and pixels
  // would overwrite some that it has yet to read.
  for (const i16 down : {-2, 0, 2})
    for (const i16 right : {-1, 0, 1}) {
      const Offscreen world = NewTestWorld(8, 10);
      // With down = 2 and right = 1 this is {4, 2, 10, 8}, which just touches the map's bottom and
      // right edges, so no move is clipped.
      const Rect to{i16(2 + down), i16(1 + right), i16(8 + down), i16(7 + right)};
      Copy(world, {2, 1, 8, 7}, world, to);
      for (int y = 2; y < 8; ++y)
        for (int x = 1; x < 7; ++x)
          ASSERT_EQ(PixelAt(world, x + right, y + down), TestPixel(x, y)) << right << ", " << down;
    }
}

TEST_F(PixelCopying, WhatIsMadeSmallerShowsTheMeanOfEachPlace) {
  constexpr i16 kWidth = 24, kHeight = 18;
  const Rect all{0, 0, kHeight, kWidth};
  std::minstd_rand random;
  const Offscreen source = NewWorld(32, kWidth, kHeight);
  // Each pixel has 0 or 255 in all four samples, so sample 1 can stand for the others below.
  for (int i = 0; i < kWidth * kHeight; ++i)
    std::memset(At(source, i % kWidth, i / kWidth), random() % 3 ? 255 : 0, 4);

  // How much of a place one of the source takes, where each place is `of` long.
  const auto overlap = [](int place, int size, int from, int of) {
    // Both sides are scaled so that lengths stay whole. For 24 columns into 17, place 0 covers 0
    // to 24, pixel 0 covers 0 to 17 and pixel 1 covers 17 to 34, so the place takes 17 and 7.
    return std::max(
        0, std::min((place + 1) * of, (from + 1) * size) - std::max(place * of, from * size));
  };
  // The last size narrows the picture but makes it higher, and overlap still decides: row 1 covers
  // 18 to 36 and takes 12 from source row 0 and 6 from row 1.
  for (const auto& [width, height] : {std::pair<i16, i16>{12, 9}, {17, 11}, {24, 17}, {5, 30}}) {
    const Rect to{0, 0, height, width};
    const Offscreen smaller = NewWorld(32, width, height);
    Copy(source, all, smaller, to);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        f64 sum = 0;
        for (int v = 0; v < kHeight; ++v)
          for (int u = 0; u < kWidth; ++u)
            sum += overlap(x, width, u, kWidth) * overlap(y, height, v, kHeight) *
                   PixelAt(source, u, v)[1];
        // The overlaps of one place add up to kWidth * kHeight, hence the divisor.
        ASSERT_NEAR(PixelAt(smaller, x, y)[1], sum / (kWidth * kHeight), 2) << width;
      }
  }
}

TEST_F(PixelCopying, WhatIsTurnedAndMadeSmallerShowsTheSame) {
  const Rect all{0, 0, 12, 16}, half{0, 0, 6, 8}, upright{0, 0, 8, 6};
  const Offscreen source = NewTestWorld(16, 12), smaller = NewWorld(32, 8, 6),
                  turned = NewWorld(32, 6, 8);
  Copy(source, all, smaller, half);
  // In 16.16 this gives x' = 6 - y / 2 and y' = x / 2, a quarter turn at half size. Pixel (x, y)
  // of the smaller copy therefore lands at (5 - y, x).
  const Matrix quarterTurn{{{0, 0x8000, 0}, {-0x8000, 0, 0}, {6 << 16, 0, 0x10000}}};
  const PixMap &from = **HostOffscreenPixmap(source), &to = **HostOffscreenPixmap(turned);
  ASSERT_EQ(TransformPixels(from, all, quarterTurn, to, Region(upright), kCopyMode), kSuccess);
  for (int y = 0; y < 6; ++y)
    for (int x = 0; x < 8; ++x) ASSERT_EQ(PixelAt(turned, 5 - y, x), PixelAt(smaller, x, y));
}

TEST_F(PixelCopying, DitheringKeepsTheMeanColourAndExactOnes) {
  const Rect all{0, 0, 32, 32};
  const auto through = [&](FourCC format, Pixel colour, i16 mode) {
    const Offscreen indexed = NewWorld(format, 32, 32);
    Copy(NewPlainWorld(32, 32, colour), all, indexed, all, mode);
    const Offscreen back = InColours(indexed);
    int sum = 0;
    for (int i = 0; i < 32 * 32; ++i) sum += PixelAt(back, i % 32, i / 32)[1];
    return sum / 1024.0;
  };
  // Red 120 lies between the steps 102 and 153. A plain copy takes the nearer, 102; dithering has
  // to give 153 to about 18 of 51 pixels to keep the mean.
  const Pixel between{255, 120, 204, 0}, ofTheCube{255, 102, 204, 0};
  EXPECT_EQ(through(8, between, kCopyMode), 102);
  EXPECT_NEAR(through(8, between, kDitherMode), 120, 2);
  EXPECT_EQ(through(8, ofTheCube, kDitherMode), 102);
  EXPECT_NEAR(through(1, Gray(80), kDitherMode), 80, 5);
}

TEST_F(PixelCopying, DeepMapsHoldSixteenBitsASample) {
  struct Case {
    FourCC format;
    std::vector<u8> bytes;
  };
  for (const Case& c : {Case{'b16g', {0x30, 0x30}}, Case{'b32a', {0x80, 0x80, 0x30, 0x30}},
                        Case{'b48r', {0x30, 0x30, 0x30, 0x30, 0x30, 0x30}},
                        Case{'b64a', {0x80, 0x80, 0x30, 0x30, 0x30, 0x30, 0x30, 0x30}}}) {
    const Rect one{0, 0, 1, 1};
    const Offscreen deep = NewWorld(c.format, 1, 1);
    Copy(NewPlainWorld(1, 1, {0x80, 0x30, 0x30, 0x30}), one, deep, one);
    EXPECT_EQ(std::vector(At(deep, 0, 0), At(deep, 0, 0) + c.bytes.size()), c.bytes);
    EXPECT_EQ(PixelAt(InColours(deep), 0, 0)[2], 0x30);

    // The library's decompressor draws into such a map without losing the lower bits.
    Image image{NewDescription(c.format, 1, 1, 32), c.bytes};
    // Only the low byte of the last sample changes. A path through 8 bits would write the high
    // byte twice, 0x3030 in place of 0x3077.
    image.bytes.back() = 0x77;
    ASSERT_EQ(Decompress(image, deep), kSuccess);
    EXPECT_EQ(std::vector(At(deep, 0, 0), At(deep, 0, 0) + c.bytes.size()), image.bytes);
  }
}

TEST(PaletteSearch, FindsWhatTryingEveryEntryFinds) {
  std::mt19937 random(1);
  for (const u32 levels : {256u, 40u}) {  // the second crowds its entries, some of them equal
    const auto colour = [&](u32 range) {
      return Argb{255, u8(random() % range), u8(random() % range), u8(random() % range / 8 * 8)};
    };
    Palette palette(256);
    for (Argb& entry : palette) entry = colour(levels);
    PaletteSearch search(palette);
    for (int i = 0; i < 3000; ++i) {
      const Argb c = colour(256);
      const auto distance = [c](Argb entry) {
        const int red = entry.red - c.red, green = entry.green - c.green,
                  blue = entry.blue - c.blue;
        return red * red + green * green + blue * blue;
      };
      // min_element answers the first of equal distances, so the search must settle ties for the
      // lowest index too.
      ASSERT_EQ(search.NearestIndex(c),
                std::ranges::min_element(palette, {}, distance) - palette.begin());
    }
  }
}

}  // namespace
