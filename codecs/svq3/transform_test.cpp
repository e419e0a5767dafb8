/*
 * Feeds 500 seeded pairs of 4 x 4 blocks, the source at the left of a plane and the prediction at
 * its right, through both forms of the transform. What the vectors give must equal the plain form
 * exactly, forwards and back.
 */
#include "codecs/svq3/transform.h"

#include <gtest/gtest.h>

#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/svq3/quantiser_tables.h"

namespace svq3 {
namespace {

TEST(Svq3Transform, VectorsGiveWhatThePlainFormGivesAndTheFinestLevelsBringTheSourceBack) {
  for (u32 seed = 0; seed < 500; ++seed) {
    const auto plane = macroblocks::RandomPlane({8, 4}, seed);
    const auto source = [&](int i) -> u8& { return plane.Row(i / 4)[i % 4]; };
    const auto shown = [&](int i) -> u8& { return plane.Row(i / 4)[4 + i % 4]; };
    Coefficients before, difference;
    for (int i = 0; i < 16; ++i) {
      // Odd seeds push each source sample to 0 or 255 and its prediction to the opposite end, so
      // the differences are all 255 or -255, the widest that samples can have.
      if (seed % 2) source(i) = source(i) & 1 ? 255 : 0, shown(i) = 255 - source(i);
      before[i] = shown(i);
      difference[i] = source(i) - shown(i);
    }
    Coefficients block = TransformDifference(plane, plane.At(4, 0));
    ASSERT_EQ(block, Transform(difference));

    const int quantiser = seed % 32;
    for (i32& value : block)
      value = ((value * kQuantiserScales[quantiser] + (1 << 19)) >> 20) * kLevelScales[quantiser];
    AddInverseTransform(block, plane.At(4, 0));
    difference = InverseTransform(block);
    for (int i = 0; i < 16; ++i) {
      ASSERT_EQ(shown(i), std::clamp(before[i] + difference[i], 0, 255));
      if (quantiser == 0) {
        ASSERT_NEAR(shown(i), source(i), 3);
      }
    }
  }
}

}  // namespace
}  // namespace svq3
