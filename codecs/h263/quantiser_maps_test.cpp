/*
 * Checks the maps on sources that are a single row of macroblocks inside a QCIF picture, so that a
 * list of activities goes in and the start of the top row is compared with a list of quantisers.
 */
#include "codecs/h263/quantiser_maps.h"

#include <gtest/gtest.h>

namespace h263 {
namespace {

using Values = std::vector<int>;

// One row of macroblocks with these activities; a negative one is intra.
PicturePlan RowOf(const Values& activities) {
  PicturePlan plan{kQcif, {16 * static_cast<int>(activities.size()), 16}};
  for (int column = 0; const int activity : activities)
    plan[{column++, 0}] = {.intra = activity < 0, .activity = static_cast<u8>(std::abs(activity))};
  return plan;
}

Values FirstOf(const QuantiserMap& map, std::size_t count) {
  Values values;
  while (values.size() < count) values.push_back(map[{static_cast<int>(values.size()), 0}]);
  return values;
}

// Half of 31 is 15 and half of 19 is 9, but 5 is held at 4, and a base under 4 stays as it is.
TEST(H263Quantisers, IntraPicturesGetAFinerBase) {
  for (const auto& [quality, predicted, intra] : {std::tuple{0u, 31, 15},
                                                  {256, 19, 9},
                                                  {512, 8, 4},
                                                  {730, 5, 4},
                                                  {880, 3, 3},
                                                  {1023, 1, 1}}) {
    EXPECT_EQ(BaseQuantiser(quality, false), predicted);
    EXPECT_EQ(BaseQuantiser(quality, true), intra);
  }
}

TEST(H263Quantisers, AreShapedByActivityInStepsOfTwo) {
  // In the third case the intra macroblock wants 10 and pulls those before it to 12, 14, 16 and
  // 18, while those after it climb back by two.
  const struct {
    int quantiser;
    Values activities, expected;
  } cases[] = {
      {8, {0, 1, 2, 3, 4, 5}, {8, 8, 8, 8, 8, 6}},
      {20, {0, 1, 2, 3, 4, 5}, {20, 20, 20, 20, 18, 16}},
      {20, {1, 1, 1, 1, 1, 1, -1, 1, 1}, {20, 20, 18, 16, 14, 12, 10, 12, 14}},
      {31, {1, 1, 1, 2, 2, 5, -9}, {31, 27, 25, 23, 21, 19, 17}},  // only five are bent
      {1, {0, 0, 0, 0, 95, 0, 0, 34}, {1, 2, 4, 6, 8, 6, 4, 4}},
      {12, {-95, -1}, {8, 6}},
  };
  for (const auto& [quantiser, activities, expected] : cases) {
    const QuantiserMap map = ShapedQuantisers(RowOf(activities), quantiser);
    EXPECT_EQ(FirstOf(map, expected.size()), expected);
    // The last macroblock of QCIF lies outside the source and must repeat the last value.
    EXPECT_EQ((map[{10, 8}]), expected.back());
  }
}

TEST(H263Quantisers, TheFinestSafeOnesRiseInTime) {
  // An activity of 7 needs only 2 but gets 5, because a 7 follows it.
  EXPECT_EQ(FirstOf(FinestSafeQuantisers(RowOf({6, 0, 0, 0, 255, 7, 88})), 7),
            (Values{1, 2, 4, 6, 8, 5, 7}));
}

}  // namespace
}  // namespace h263
