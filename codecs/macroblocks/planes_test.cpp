/*
 * Checks the plane helpers and the block measures against plain computations on random samples
 * with fixed seeds. Where a test loops over CPU levels, the same expectations hold for the plain
 * and the AVX2 code. Borders are part of the checks, since motion vectors may point into them.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "codecs/macroblocks/block_difference.h"
#include "codecs/macroblocks/block_sums.h"
#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "support/cpu.h"

namespace macroblocks {
namespace {

TEST(MacroblockPlanes, EdgesAreRepeatedIntoPaddingAndBorder) {
  // The plane stays 16 x 8 while the part that counts shrinks, down to a single sample that has to
  // spread over everything.
  for (const auto& [width, height] : {std::pair{16, 8}, {5, 3}, {1, 1}}) {
    const OwnedPlane<u8> plane = RandomPlane({16, 8, 3}, 1);
    // Copied before the edges are repeated, so the expected values can't come from the samples
    // under test.
    const reference::Plane kept = CopyOf(ConstPlane{plane.At(0, 0), width, height});
    RepeatEdges(plane, width, height);
    for (int y = -3; y < 8 + 3; ++y)
      for (int x = -3; x < 16 + 3; ++x) ASSERT_EQ(plane.Row(y)[x], kept.Nearest(x, y));
  }
}

TEST(MacroblockPlanes, HalfPelPlanesHoldEveryPositionOfTheBorderToo) {
  for (const Cpu cpu : {Cpu::kPlain, Cpu::kAvx2}) {
    const auto limit = LimitCpu(cpu);
    // With its border a row has 78 samples, no multiple of 16 or 32, so a vector loop has some
    // left over at the end.
    const PlaneLayout layout{70, 9, 4};
    const OwnedPlane<u8> plane = RandomPlane(layout, 2), right(layout), below(layout), both(layout);
    const HalfPelPlanes planes(plane, right, below, both);
    const reference::Plane whole = CopyOf(plane.WithBorder());
    // The copy begins at the border's corner, 4 whole samples before the plane's, which is 8 in
    // half samples; hence the x - 8 and y - 8.
    for (int y = 0; y < 2 * whole.height; ++y)
      for (int x = 0; x < 2 * whole.width; ++x)
        ASSERT_EQ(*planes.At(x - 8, y - 8).first, whole.AtHalves(x, y)) << x << ", " << y;
  }
}

TEST(MacroblockPlanes, AllBlocksAreSummed) {
  for (const Cpu cpu : {Cpu::kPlain, Cpu::kAvx2})
    for (const PlaneLayout layout : {PlaneLayout{8, 8}, {560, 18, 2}}) {
      const auto limit = LimitCpu(cpu);
      const OwnedPlane<u8> plane = RandomPlane(layout, 3);
      Fill(plane, 8, 8, 255);
      const OwnedPlane<u16> sums(layout);
      SumAllBlocks8x8(plane, sums);
      EXPECT_EQ(*sums.first, 255 * 64);
      // Only positions whose whole block lies within plane and border are compared; sums behind
      // them are not looked at.
      for (int y = -layout.border; y + 8 <= layout.height + layout.border; ++y)
        for (int x = -layout.border; x + 8 <= layout.width + layout.border; ++x)
          ASSERT_EQ(sums.Row(y)[x], (BlockSum<8, 8>(plane.At(x, y)))) << x << ", " << y;
    }
}

// The white block is so far from the black one that 16 bits do not hold its penalty too.
TEST(MacroblockPlanes, ABlockIsNearWhenItsQuadrantsSumsAreNearerThanTheLimit) {
  const OwnedPlane<u8> plane = RandomPlane({48, 16}, 6), some = RandomPlane({16, 16}, 7);
  const OwnedPlane<u8> black({16, 16});
  // Against the black block each quadrant differs by 255 x 64 = 16320, all four by 65280. With the
  // first penalty of 300 that makes 65580, above the 65535 that 16 bits hold.
  Fill(plane, 16, 16, 255);
  const OwnedPlane<u16> sums({48, 16});
  SumAllBlocks8x8(plane, sums);
  std::array<u16, QuadrantSums::kPositions> penalties;
  // Penalties rise by one from 300, so each position has its own and a mix-up of positions can
  // change the answer.
  std::iota(penalties.begin(), penalties.end(), 300);
  for (const ConstSamples block : {ConstSamples(black), ConstSamples(some)}) {
    const auto distanceOf = [&](int position) {
      int distance = penalties[position];
      for (const auto& [x, y] : {std::pair{0, 0}, {8, 0}, {0, 8}, {8, 8}})
        distance +=
            std::abs(BlockSum<8, 8>(plane.At(position + x, y)) - BlockSum<8, 8>(block.At(x, y)));
      return distance;
    };
    // The first limit equals the distance at position 20, which must not count as near; one more
    // and it must. The last is the largest difference that two blocks can have without a penalty.
    for (const int limit : {distanceOf(20), distanceOf(20) + 1, 255 * 256}) {
      const u32 near = QuadrantSums(block).FindNear(sums, limit, penalties.data());
      // Bit p of the answer belongs to position p, whether or not the block is near there.
      for (int position = 0; position < QuadrantSums::kPositions; ++position)
        EXPECT_EQ(near >> position & 1, distanceOf(position) < limit) << position;
    }
  }
}

// The blocks end where their memory ends, so the sanitizers see a read past them.
template <int Width, int Height, Pattern Kind = Pattern::kAll>
void ExpectPlainDifferences() {
  SCOPED_TRACE(testing::Message() << Width << " x " << Height << ", pattern " << int(Kind));
  const OwnedPlane<u8> a = RandomPlane({Width, Height}, 4), wide = RandomPlane({21, Height}, 5);
  // Moves the block to the right end of the 21-sample rows, so its last sample is the last of the
  // memory. A width of 16 begins at column 5, and the two strides differ.
  const ConstSamples b = wide.At(21 - Width, 0);
  int squares = 0, deviation = 0;
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x) {
      const int difference = a.Row(y)[x] - b.Row(y)[x];
      // Counts weighs a sample by the pattern, so those that the pattern leaves out add nothing to
      // either sum.
      squares += Counts(Kind, x, y) * difference * difference;
      deviation += Counts(Kind, x, y) * std::abs(a.Row(y)[x] - 200);
    }
  EXPECT_EQ((BlockDifference<Width, Height, Kind>(a, b)),
            (PlainBlockDifference<Width, Height, Kind>(a, b)));
  EXPECT_EQ((SquaredBlockDifference<Width, Height, Kind>(a, b)), squares);
  EXPECT_EQ((BlockDeviation<Width, Height, Kind>(a, 200)), deviation);
}

TEST(MacroblockPlanes, DifferencesOfEverySizeAndPatternAreThePlainOnes) {
  ExpectPlainDifferences<16, 16>();
  ExpectPlainDifferences<16, 16, Pattern::kCheckerboard>();
  ExpectPlainDifferences<16, 16, Pattern::kQuarter>();
  ExpectPlainDifferences<16, 8>();
  ExpectPlainDifferences<8, 16>();
  ExpectPlainDifferences<8, 8>();
  ExpectPlainDifferences<8, 4>();
  ExpectPlainDifferences<4, 8>();
  ExpectPlainDifferences<4, 4>();
}

}  // namespace
}  // namespace macroblocks
