/*
 * Converts tiny sources into a room of 16 x 16 and compares single samples with values worked out
 * by hand or in floating point. Samples far from the source's own area show that its edges were
 * repeated, and those inside show the rounding of the colour conversion.
 */
#include "codecs/svq3/source_planes.h"

#include <gtest/gtest.h>

#include "codecs/macroblocks/pictures_testing.h"

namespace svq3 {
namespace {

using namespace macroblocks;
using Yuv = std::array<int, 3>;

Yuv At(const ConstPicture& picture, int x, int y) {
  return {picture.luma.Row(y)[x], picture.cb.Row(y / 2)[x / 2], picture.cr.Row(y / 2)[x / 2]};
}

TEST(Svq3Source, OnePixelOfRgbFillsItsMacroblock) {
  const OwnedPicture room({16, 16});
  for (const auto& [colour, expected] : {std::pair{Rgb{255, 255, 255}, Yuv{254, 128, 128}},
                                         {{255, 0, 0}, {76, 84, 255}},
                                         {{0, 0, 255}, {29, 255, 107}},
                                         {{0, 0, 0}, {0, 128, 128}}})
    for (const SourceFormat format : {SourceFormat::kArgb, SourceFormat::kRgb}) {
      const Rgb pixel = colour;
      const film::Frame frame =
          InFormat(film::Paint(1, 1, [&](int, int) { return pixel; }), format);
      // The corner farthest from the only pixel, so the repetition in all three planes is tested
      // too.
      EXPECT_EQ(At(PlanesOf(frame.Pixels(), room), 15, 15), expected);
    }
}

// The sums of all products, each cut behind 16 bits.
TEST(Svq3Source, WeighsEveryLevelOfEachColour) {
  const OwnedPicture room({16, 16});
  const auto sum = [](int offset, std::array<f64, 3> weights, Rgb colour) {
    // Works in floating point, apart from the split weights under test. The cast cuts towards
    // zero, as they do for negative weights.
    const auto term = [](f64 weight, u8 level) { return static_cast<i32>(weight * level * 65536); };
    return offset + ((term(weights[0], colour.red) + term(weights[1], colour.green) +
                      term(weights[2], colour.blue)) >>
                     16);
  };
  // Three rounds of 256 levels, one for each colour; the cast to u8 starts each round at 0 again,
  // so i = 300 is level 44 of green.
  for (int i = 0; i < 3 * 256; ++i) {
    const u8 level = static_cast<u8>(i);
    const Rgb colour = i < 256   ? Rgb{level, 0, 90}
                       : i < 512 ? Rgb{7, level, 0}
                                 : Rgb{0, 200, level};
    const film::Frame frame =
        InFormat(film::Paint(1, 1, [&](int, int) { return colour; }), SourceFormat::kArgb);
    ASSERT_EQ(At(PlanesOf(frame.Pixels(), room), 0, 0),
              (Yuv{sum(0, {0.299, 0.587, 0.114}, colour), sum(128, {-0.169, -0.331, 0.5}, colour),
                   sum(128, {0.5, -0.419, -0.081}, colour)}));
  }
}

TEST(Svq3Source, AnOddColumnAndRowOfRgbGiveOnlyLuma) {
  const OwnedPicture room({16, 16});
  const film::Frame frame = film::Paint(3, 3, [](int x, int y) {
    return x == 2 || y == 2 ? Rgb{255, 0, 0} : Rgb{0, 0, u8(200 * x)};
  });
  const ConstPicture planes = PlanesOf(frame.Pixels(), room);
  // The blue of the first four pixels has the mean 100, which gives 128 + 50 and 128 - 8.1,
  // rounded down to 119. Red from the last column or row would raise Cr.
  EXPECT_EQ(At(planes, 1, 1), (Yuv{22, 178, 119}));
  EXPECT_EQ(At(planes, 2, 2), (Yuv{76, 178, 119}));
}

TEST(Svq3Source, PackedChromaIsTheMeanOfTwoRows) {
  const OwnedPicture room({16, 16});
  const u8 bytes[] = {1, 100, 2, 0xFD, 3, 101, 4, 0xFC};
  ConstPicture planes = PlanesOf(SourcePixels{SourceFormat::kYuvs, {bytes, 4}, 2, 2}, room);
  EXPECT_EQ(At(planes, 0, 0), (Yuv{1, 101, 253}));
  // Row 14 repeats the upper source row and row 15 the lower one, hence luma 2 here and 4 below.
  EXPECT_EQ(At(planes, 15, 14), (Yuv{2, 101, 253}));
  planes = PlanesOf(SourcePixels{SourceFormat::kYuvu, {bytes, 4}, 2, 2}, room);
  // Signed, 100 and 101 have the mean 100, cut, and 128 more is 228.
  EXPECT_EQ(At(planes, 15, 15), (Yuv{4, 228, 125}));
  planes = PlanesOf(SourcePixels{SourceFormat::kYuvs, {bytes + 4, 4}, 1, 1}, room);
  EXPECT_EQ(At(planes, 15, 15), (Yuv{3, 101, 252}));
}

TEST(Svq3Source, PlanesOfOnePixelAreGray) {
  const OwnedPicture room({16, 16});
  const u8 luma = 7;
  // The two empty chroma planes are what halving one pixel, rounded down, leaves.
  EXPECT_EQ(At(PlanesOf(ConstPicture{{{&luma, 1}, 1, 1}, {}, {}}, room), 15, 15),
            (Yuv{7, 128, 128}));
}

}  // namespace
}  // namespace svq3
