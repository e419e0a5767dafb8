/*
 * Holds the vector form of the forward DCT to its plain form, then checks results that can be
 * worked out by hand, and last the choice between the two DCT modes. Blocks are made from a
 * function of line and column and are transformed in place, so each transform gets a fresh copy.
 */
#include "codecs/dv/encoder/forward_dct.h"

#include <gtest/gtest.h>

#include <random>

namespace dv {
namespace {

constexpr BlockTransform kTransforms[] = {BlockTransform::k88, BlockTransform::k248,
                                          BlockTransform::kField, BlockTransform::kFieldReduced};

BlockCoding BlockOf(auto sample) {
  BlockCoding block{};
  for (int i = 0; i < 64; ++i) block.values[i] = static_cast<i16>(sample(i / 8, i % 8));
  return block;
}

TEST(DvForwardDct, FastFormEqualsThePlainOne) {
  std::mt19937 random(1);
  for (int round = 0; round < 4000; ++round) {
    // Every second block holds extreme samples only, which reach the largest intermediate values.
    const u32 columns = random(), rows = random();
    const BlockCoding block = BlockOf([&](int y, int x) {
      // Each line is the pattern of columns or its exact opposite, as the bit in rows says. Such
      // signs can line up with a vertical and a horizontal frequency at once, which drives sums
      // furthest.
      const bool high = (columns >> x ^ rows >> y) & 1;
      return round % 2 == 0 ? (high ? 127 : -128) : static_cast<int>(random() % 256) - 128;
    });
    for (const BlockTransform transform : kTransforms) {
      BlockCoding fast = block, plain = block;
      ForwardDct(fast, transform);
      PlainForwardDct(plain, transform);
      ASSERT_EQ(fast.values, plain.values) << static_cast<int>(transform);
      ASSERT_EQ(fast.dctMode, plain.dctMode);
    }
  }
}

TEST(DvForwardDct, PutsFlatBlocksIntoDcAndFieldDifferencesBehindIt) {
  for (const BlockTransform transform : kTransforms) {
    BlockCoding flat = BlockOf([](int, int) { return 100; });
    ForwardDct(flat, transform);
    // For 8-8 the sum is 100 * 4 * 64 = 25600, and 25600 * 8191 >> 19 is 399: the weight is just
    // under 8192 and the shift rounds down, so 400 is missed.
    std::array<i16, 64> onlyDc{399};
    EXPECT_EQ(flat.values, onlyDc);
  }
  BlockCoding combed = BlockOf([](int y, int) { return y % 2 == 0 ? 127 : -128; });
  ForwardDct(combed, BlockTransform::k248);
  // Each pair of lines sums to -1 and differs by 255. The sums give -64 * 8191 >> 18 = -2, the
  // differences 16320 * 16383 >> 18 = 1019.
  std::array<i16, 64> onlyDifference{-2, 1019};
  EXPECT_EQ(combed.values, onlyDifference);
}

TEST(DvForwardDct, KeepsTheFieldsApartOnlyWhereTheyDiffer) {
  const auto modeOf = [](auto sample) {
    static SegmentCoding segment;
    segment.macroblocks[2].blocks[1] = BlockOf(sample);
    TransformSegment(segment, PictureTransform::kAdaptive);
    return segment.macroblocks[2].blocks[1].dctMode;
  };
  EXPECT_EQ(modeOf([](int, int) { return 30; }), DctMode::k88);
  // A slope is no motion: per column the fields differ by -5 and the line pairs by -10, so the
  // excess is 8 * (25 - 100) = -600, far below the 50 that luma needs.
  EXPECT_EQ(modeOf([](int y, int x) { return 10 * y - 5 * x; }), DctMode::k88);
  EXPECT_EQ(modeOf([](int y, int) { return y % 2 == 0 ? 50 : -50; }), DctMode::k248);
}

}  // namespace
}  // namespace dv
