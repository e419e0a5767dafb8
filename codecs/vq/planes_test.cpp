/*
 * Checks the conversion and halving of planes, and the block measures taken from them, against
 * fixed values or a plain second filter. The measure cases start from a row of even gray blocks
 * and disturb some of them, each in its own way, so each result stands for one block.
 */
#include "codecs/vq/planes.h"

#include <gtest/gtest.h>

#include "codecs/film_testing.h"
#include "codecs/vq/block_measures.h"

namespace vq {
namespace {

using Bytes = std::vector<u8>;

TEST(VqPlanes, ColoursOfEachSourceFormat) {
  // Pure blue, for one, has luma (255 + 3) / 7 = 36, u (255 - 36 + 256) / 2 = 237 and v (0 - 36 +
  // 256) / 2 = 110.
  const struct {
    SourceFormat format;
    std::array<u8, 4> bytes;
    int y, u, v;
  } cases[] = {{SourceFormat::kArgb, {0, 255, 255, 255}, 255, 128, 128},
               {SourceFormat::kArgb, {255, 0, 0, 0}, 0, 128, 128},
               {SourceFormat::kArgb, {0, 0, 0, 255}, 36, 237, 110},
               {SourceFormat::kArgb, {0, 255, 0, 0}, 72, 92, 219},
               {SourceFormat::kArgb, {0, 0, 255, 0}, 145, 55, 55},
               {SourceFormat::kArgb, {0, 1, 1, 64}, 10, 155, 123},
               {SourceFormat::kUnsignedYuv, {9, 0, 9, 200}, 9, 0, 200},
               {SourceFormat::kSignedYuv, {9, 0, 9, 200}, 9, 128, 72}};
  for (const auto& [format, bytes, y, u, v] : cases) {
    Bytes row;
    // 36 pixels of four bytes; the YUV formats use just the first half. The rowBytes of 0 below
    // lets all four rows read this one.
    for (int i = 0; i < 36; ++i) row.insert(row.end(), bytes.begin(), bytes.end());
    const Planes planes = ConvertRows({row.data(), 0, format}, 0, 36, 4, false);
    EXPECT_EQ(planes.y.samples, Bytes(36 * 4, y));
    EXPECT_EQ(planes.u.samples, Bytes(36, u));
    EXPECT_EQ(planes.v.samples, Bytes(36, v));
    EXPECT_EQ(ConvertRows({row.data(), 0, format}, 0, 36, 4, true).v.samples, Bytes(36, 128));
  }
}

TEST(VqPlanes, HalvingFiltersBothWaysAndRepeatsTheEdges) {
  // At 2 by 2 both outer samples of the filter fall outside the plane and are clamped.
  for (const auto& [width, height] : {std::pair{2, 2}, {4, 2}, {70, 6}}) {
    Plane plane(width, height);
    std::copy_n(film::Noise(width, height, 1).bytes.begin(), width * height, plane.Row(0));
    const auto filter = [](auto at, int k, int size) {
      return (at(std::max(2 * k - 1, 0)) + 3 * at(2 * k) + 3 * at(2 * k + 1) +
              at(std::min(2 * k + 2, size - 1)) + 3) /
             8;
    };
    const Plane half = Halve(plane);
    for (int y = 0; y < half.height; ++y)
      for (int x = 0; x < half.width; ++x) {
        // Rounded before the pass down begins, as in Halve; a single joint rounding could differ.
        const auto across = [&](int row) {
          return filter([&](int column) { return plane.Row(row)[column]; }, x, plane.width);
        };
        ASSERT_EQ(half.Row(y)[x], filter(across, y, plane.height)) << x << ", " << y;
      }
  }
}

Planes GrayBlocks(int count) {
  return {{4 * count, 4, 100}, {2 * count, 2, 128}, {2 * count, 2, 128}};
}

TEST(VqMeasures, AChangeCountsByWhereItIs) {
  // The same difference of 8 counts 3 to 2 to 1 at corner, edge and middle, and half as much in
  // colour as in indexed coding. The fifth block's change is too large and stops at 32767.
  Planes now = GrayBlocks(6);
  now.y.Row(3)[0] = 108;  // a corner
  now.y.Row(1)[7] = 92;   // an edge
  now.y.Row(2)[9] = 108;  // the middle
  now.v.Row(1)[7] = 118;
  std::fill_n(now.y.Row(0) + 16, 4, 255);
  Planes before = GrayBlocks(6);
  std::fill_n(before.y.Row(0) + 16, 4, 0);
  EXPECT_EQ(MeasureChanges(now, before, Coding::kColour), (Measures{12, 8, 4, 25, 32767, 0}));
  EXPECT_EQ(MeasureChanges(now, before, Coding::kIndexed), (Measures{24, 16, 8, 25, 32767, 0}));
}

TEST(VqMeasures, TheSmoothErrorIsThatOfTheWorstQuarter) {
  Planes planes = GrayBlocks(4);
  planes.y.Row(0)[0] = 104;  // 9 + 1 + 1 + 1
  // 410 / 4 rounds to 103, so the errors are 7 and three times 3, squared. Their 76 beats the 12
  // of the first quarter.
  planes.y.Row(3)[3] = 110;  // 49 + 9 + 9 + 9
  std::fill_n(planes.y.Row(2) + 4, 2, 255);
  std::fill_n(planes.y.Row(3) + 4, 2, 0);
  // Two samples of 128 and two of 148 each miss by 10: 4 * 100 = 400.
  planes.u.Row(0)[7] = planes.u.Row(1)[7] = 148;  // the block's chroma is 138
  EXPECT_EQ(MeasureSmoothErrors(planes), (Measures{76, 32767, 0, 400}));
}

}  // namespace
}  // namespace vq
