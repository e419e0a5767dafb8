/*
 * Checks the conversion against a second calculation in plain integers, for RGB and packed YUV.
 * Converted runs it on a frame and keeps planes larger than the picture, so that the tests can
 * also read the repeated edges. The frames are small or made of flat blocks, which lets the
 * expected chroma be worked out directly.
 */
#include "codecs/svq1/source_planes.h"

#include <gtest/gtest.h>

#include "codecs/macroblocks/pictures_testing.h"

namespace svq1 {
namespace {

using film::SourceFormat;
using macroblocks::Rgb;

struct Converted {
  explicit Converted(const film::Frame& frame)
      : luma({frame.width + 5, frame.height + 5}),
        cb({frame.width / 4 + 2, 4}),
        cr({frame.width / 4 + 2, 4}) {
    svq1::ConvertSource(frame.Pixels(), luma, cb, cr);
  }
  // Takes the place of a pixel; the chroma sample is that of the 4 x 4 block around it.
  std::array<int, 3> At(int x, int y) const {
    return {luma.Row(y)[x], cb.Row(y / 4)[x / 4], cr.Row(y / 4)[x / 4]};
  }

  macroblocks::OwnedPlane<u8> luma, cb, cr;
};

std::array<int, 3> Expected(Rgb c) {
  // The weights are in ten-thousandths, and each division cuts toward 0 just as Weight does.
  const auto mix = [&](i64 red, i64 green, i64 blue) {
    return static_cast<int>(c.red * red / 10000 + c.green * green / 10000 +
                            c.blue * blue / 10000) >>
           8;
  };
  return {mix(765440, 1502720, 293120), mix(-432640, -847360, 1280000) + 128,
          mix(1280000, -1071104, -208896) + 128};
}

TEST(Svq1Source, EachValueOfEachColourIsWeighedExactly) {
  // Pins the helper itself to a known result, as the loops below rely on it.
  EXPECT_EQ(Expected({255, 0, 0}), (std::array{76, 84, 255}));
  for (const SourceFormat format : {SourceFormat::kArgb, SourceFormat::kRgb})
    for (int other = 0; other < 256; other += 3) {
      // Each block of four columns has one flat colour, so its mean is that colour. Red runs
      // through all 256 values, and so do green and blue, which wrap around; `other` varies how
      // they are paired.
      const auto colourAt = [&](int x, int) {
        return Rgb{u8(x / 4), u8(x / 4 + other), u8(x / 4 * 7 - other)};
      };
      const Converted planes(InFormat(film::Paint(1024, 4, colourAt), format));
      for (int x = 0; x < 1024; x += 4) ASSERT_EQ(planes.At(x, 3), Expected(colourAt(x, 0)));
    }
}

TEST(Svq1Source, ChromaComesFromWholeBlocksWhereThereAreAny) {
  const auto colourAt = [](int x, int y) { return Rgb{u8(40 * x), 0, u8(40 * y + 1)}; };
  const Converted five(film::Paint(5, 5, colourAt)), flat(film::Paint(3, 2, colourAt));
  EXPECT_EQ(five.At(9, 9)[0], Expected(colourAt(4, 4))[0]);
  for (const int p : {1, 2}) {
    // Columns 0 to 3 have reds of 0, 40, 80 and 120, with a mean of 60. Including the fifth column
    // would make it 80.
    EXPECT_EQ(five.At(9, 9)[p], Expected({60, 0, 61})[p]);
    // With no whole block, all 3 x 2 pixels count: red averages 40 and blue 21.
    EXPECT_EQ(flat.At(6, 6)[p], Expected({40, 0, 21})[p]);
  }
}

TEST(Svq1Source, PackedSourcesKeepTheLumaOfTheirEdges) {
  // None of these sizes holds a second whole block, so one chroma pair is expected all over the
  // planes.
  for (const auto& [format, sign] : {std::pair{SourceFormat::kYuvs, 0}, {SourceFormat::kYuvu, 128}})
    for (const auto& [width, height] : {std::pair{7, 6}, {1, 1}, {3, 2}}) {
      const film::Frame frame = film::Noise(width, height, 1, format);
      const Converted planes(frame);
      const macroblocks::ConstSamples bytes = frame.Pixels().bytes;
      int cb = 0, cr = 0, count = 0;
      for (int y = 0; y < std::min(height, 4); ++y)
        for (int x = 0; x < std::min(width, 4); x += 2, ++count)
          cb += bytes.Row(y)[2 * x + 1] ^ sign, cr += bytes.Row(y)[2 * x + 3] ^ sign;
      // Going two pixels past the picture reaches the repeated samples.
      for (int y = 0; y < height + 2; ++y)
        for (int x = 0; x < width + 2; ++x)
          ASSERT_EQ(
              planes.At(x, y),
              (std::array<int, 3>{bytes.Row(std::min(y, height - 1))[2 * std::min(x, width - 1)],
                                  (cb + count / 2) / count, (cr + count / 2) / count}));
    }
}

}  // namespace
}  // namespace svq1
