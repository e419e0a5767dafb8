/*
 * Compares the converted planes with a slow second version of the conversion, sample by sample.
 * Formulas answers what any position should hold, be it picture, gray padding or untouched ground,
 * and ExpectTheFormulas asks it for the whole of each plane, border included, with and without
 * AVX2. One test varies formats and sizes, the other runs through the inputs of the weights.
 */
#include "codecs/macroblocks/source_conversion.h"

#include <gtest/gtest.h>

#include "codecs/macroblocks/pictures_testing.h"
#include "support/cpu.h"

namespace macroblocks {
namespace {

// The cast truncates, as the shift behind the integer weights does.
int Times(int value, f64 weight) { return static_cast<int>(value * weight); }

// The conversion as formulas with decimal weights, one sample at a time.
struct Formulas {
  // Just a reference, so the frame must outlive this.
  const film::Frame& frame;
  int width, height;  // of what the picture has room for

  // Clamps to the last row that is converted, which repeats an odd one.
  const u8* Row(int y) const { return frame.Pixels().bytes.Row(std::min(y, height - 1)); }

  std::array<int, 3> Colour(int x, int y) const {
    const u8* pixel = Row(y) + BytesOfRow(frame.format, std::min(x, width - 1));
    if (frame.format == SourceFormat::kArgb) return {pixel[1], pixel[2], pixel[3]};
    if (frame.format == SourceFormat::kRgb) return {pixel[0], pixel[1], pixel[2]};
    const int word = LoadBig<u16>(pixel);
    // Five bits are scaled by 8 without filling the low bits, so the brightest is 248.
    return {(word >> 10 & 31) * 8, (word >> 5 & 31) * 8, (word & 31) * 8};
  }

  int Luma(int x, int y) const {
    if (IsYuv(frame.format)) return Row(y)[2 * std::min(x, width - 1)];
    const auto [red, green, blue] = Colour(x, y);
    return Times(red, 0.299) + Times(green, 0.587) + Times(blue, 0.114);
  }

  int Chroma(bool cr, int x, int y) const {
    if (IsYuv(frame.format)) {
      const auto both = [&](int pair) {
        const int byte = 4 * pair + (cr ? 3 : 1), sign = frame.format == SourceFormat::kYuvu;
        return (Row(2 * y)[byte] ^ 128 * sign) + (Row(2 * y + 1)[byte] ^ 128 * sign);
      };
      // The last pair has no right neighbour to filter with. At a width of 37 that is pair 18, as
      // 2 x 18 + 2 is not below 37.
      return 2 * x + 2 < width ? (3 * both(x) + both(x + 1) + 4) >> 3 : (both(x) + 1) >> 1;
    }
    std::array<int, 3> sums{};
    for (int corner = 0; corner < 4; ++corner)
      for (int i = 0; i < 3; ++i) sums[i] += Colour(2 * x + corner % 2, 2 * y + corner / 2)[i];
    const auto [red, green, blue] = sums;
    // 513 is 4 x 128 for gray and 1 for rounding, all before the division by 4.
    return cr ? (red / 2 - Times(green, 0.4187) - Times(blue, 0.0813) + 513) >> 2
              : (blue / 2 - Times(red, 0.1687) - Times(green, 0.3313) + 513) >> 2;
  }

  // Plane 0 is luma. What is not written stays 0.
  int Sample(int plane, int x, int y) const {
    // The luma position where the sample's pair begins. At a width of 37, luma column 37 belongs
    // to the pair at 36 and repeats the last pixel; column 38 is gray.
    const int scale = plane == 0 ? 1 : 2, left = x * scale / 2 * 2, top = y * scale / 2 * 2;
    if (x < 0 || y < 0 || left / 16 >= MacroblocksFor(width) || top / 16 >= MacroblocksFor(height))
      return 0;
    if (left >= width || top >= height) return 128;
    return plane == 0 ? Luma(x, y) : Chroma(plane == 2, x, y);
  }
};

void ExpectTheFormulas(const film::Frame& frame, PictureLayout layout) {
  const Formulas formulas{frame, std::min(frame.width, layout.width),
                          std::min(frame.height, layout.height)};
  for (const Cpu cpu : {Cpu::kPlain, Cpu::kAvx2}) {
    const auto limit = LimitCpu(cpu);
    // A new picture for each CPU form, so that samples which should stay 0 cannot be left over
    // from the round before.
    const OwnedPicture picture(layout);
    ConvertSource(frame.Pixels(), picture);
    int index = 0;
    for (const Plane& plane : {picture.luma, picture.cb, picture.cr}) {
      for (int y = -plane.border; y < plane.height + plane.border; ++y)
        for (int x = -plane.border; x < plane.width + plane.border; ++x)
          ASSERT_EQ(plane.Row(y)[x], formulas.Sample(index, x, y))
              << "plane " << index << " at " << x << ", " << y;
      ++index;
    }
  }
}

TEST(SourceConversion, FollowsTheFormulasInEveryFormatAndSize) {
  for (const SourceFormat format : {SourceFormat::kArgb, SourceFormat::kRgb, SourceFormat::kRgb555,
                                    SourceFormat::kYuvs, SourceFormat::kYuvu})
    for (const auto& [width, height] : {std::pair{1, 1}, {2, 17}, {37, 5}, {80, 32}, {95, 41}}) {
      SCOPED_TRACE(testing::Message() << int(format) << ": " << width << " x " << height);
      ExpectTheFormulas(film::Noise(width, height, 1, format), {80, 32, 2});
    }
}

// Every sample and every sum of four, in each colour. The others add 0 to 3, so that a product that
// is off by one shows behind the last shift.
TEST(SourceConversion, WeightsAreExactForEverySampleAndSum) {
  const film::Frame frame = film::Paint(2 * 1021, 48, [](int x, int y) {
    // Each band of 16 rows tests one colour. The four corners add up to x / 2, which runs from 0
    // to 1020: a sum of 5 is made of 1, 1, 1 and 2. The other colours' sums go from 0 to 21 in
    // steps of 3.
    const int corner = x % 2 + 2 * (y % 2), colour = y / 16, other = y / 2 % 8;
    std::array<u8, 3> pixel;
    pixel.fill(static_cast<u8>((3 * other + corner) / 4));
    pixel[colour] = static_cast<u8>((x / 2 + corner) / 4);
    return Rgb{pixel[0], pixel[1], pixel[2]};
  });
  // At 2042 pixels the rows also cross the seams between pieces of Colours::kRoom.
  ExpectTheFormulas(frame, {2048, 48});
}

}  // namespace
}  // namespace macroblocks
