/*
 * Checks the motion search and the choice between intra and inter on synthetic pictures whose
 * errors can be worked out by hand. Squares draws a source and a reference that differ by known
 * motions and searches them at once; the analysis tests fill their planes directly and call
 * PlanIntraPicture before PlanPrediction.
 */
#include "codecs/h261/analysis.h"

#include <gtest/gtest.h>

#include "codecs/h261/motion_search.h"
#include "codecs/macroblocks/pictures_testing.h"

namespace h261 {
namespace {

using Plane = macroblocks::OwnedPlane<u8>;

// Black, with a square in each macroblock that is searched. Moved by up to 4, a square stays in
// it, so the macroblocks between match equally well with every vector.
struct Squares {
  template <class MotionAt>
  Squares(PictureFormat format, u8 shade, MotionAt motionAt)
      : source(format.Layout().Luma()), reference(format.Layout().Luma()) {
    ForEachPlace(format, [&](Place place) {
      if (place.column % 2 == 0 || place.row % 2 == 0) return;
      // An 8 x 8 square at offset 4 leaves a margin of 4 on each side, which is why motions may go
      // up to 4.
      const int x = 16 * place.column + 4, y = 16 * place.row + 4;
      const MotionVector motion = motionAt(place);
      Fill(reference.At(x, y), 8, 8, shade);
      Fill(source.At(x - motion.x, y - motion.y), 8, 8, shade);
    });
    FindMotion(source, reference, vectors);
  }

  Plane source, reference;
  MacroblockMap<MotionVector> vectors;
};

// Differs among the four neighbours of any macroblock.
MotionVector Alternating(Place place) {
  return {place.column % 4 == 1 ? -4 : 4, place.row % 4 == 1 ? -4 : 4};
}

TEST(H261Motion, BetweenEqualErrorsTheFirstNeighbourWins) {
  struct Case {
    PictureFormat format;
    Place place, winner;
  };
  // Places are column, then row. Which neighbour comes first depends on the format too: {4, 6}
  // takes {3, 5} in kQcif but {5, 5} in kCif.
  for (const auto& [format, place, winner] : {
           Case{kQcif, {3, 3}, {3, 3}},
           {kQcif, {3, 2}, {3, 1}},
           {kQcif, {2, 3}, {1, 3}},
           {kQcif, {4, 6}, {3, 5}},
           {kQcif, {0, 2}, {1, 3}},
           {kQcif, {2, 0}, {3, 1}},
           {kCif, {4, 2}, {3, 1}},
           {kCif, {4, 4}, {3, 3}},
           {kCif, {4, 6}, {5, 5}},
           {kCif, {10, 6}, {9, 5}},
           {kCif, {0, 6}, {1, 7}},
       }) {
    // At column 0 or row 0 a vector may not point out of the picture. For {0, 2} the winner's {-4,
    // 4} becomes {0, 4}.
    MotionVector expected = Alternating(winner);
    if (place.column == 0) expected.x = std::max(expected.x, 0);
    if (place.row == 0) expected.y = std::max(expected.y, 0);
    EXPECT_EQ(Squares(format, 255, Alternating).vectors[place], expected)
        << place.column << ", " << place.row;
  }
}

TEST(H261Motion, ANeighbourIsDroppedWhenTheEdgeLeavesNothingOfIt) {
  // At column 0 the edge cuts {-4, 0} down to nothing, so the neighbour above supplies {4, 4}. A
  // neighbour that was {0, 0} to begin with is kept and wins.
  for (const auto& [below, expected] :
       {std::pair<MotionVector, MotionVector>{{-4, 0}, {4, 4}}, {{0, 0}, {0, 0}}}) {
    const Squares squares(kQcif, 255, [below = below](Place place) {
      return place.row == 3 ? below : MotionVector{4, 4};
    });
    EXPECT_EQ((squares.vectors[{0, 2}]), expected);
  }
}

// Off by 4, a square differs in 32 samples of the checkerboard, off by 1 in 8.
TEST(H261Motion, SearchesOnlyAbove768AndStopsBelowIt) {
  struct Case {
    u8 shade;
    MotionVector motion, found;
  };
  // Off by 4, shade 24 gives 32 * 24 = 768, which is not above the limit, and 25 gives 800, which
  // is. Once {4, 0} is found, shade 95 leaves 8 * 95 = 760 and the search stops there; 96 leaves
  // 768, so it goes on to {4, 1}.
  for (const Case& test : {Case{24, {4, 0}, {0, 0}},
                           {25, {4, 0}, {4, 0}},
                           {95, {4, 1}, {4, 0}},
                           {96, {4, 1}, {4, 1}}}) {
    const Squares squares(kQcif, test.shade, [&](Place) { return test.motion; });
    EXPECT_EQ((squares.vectors[{3, 3}]), test.found) << int{test.shade};
  }
}

TEST(H261Motion, TheSearchKeepsOffTheLastColumn) {
  // kCif has columns 0 to 21 and rows 0 to 17. The true vector is found in the last row, but not
  // in column 21.
  const Squares squares(kCif, 255, [](Place) { return MotionVector{0, -4}; });
  EXPECT_EQ((squares.vectors[{19, 17}]), (MotionVector{0, -4}));
  EXPECT_LT((squares.vectors[{21, 3}].x), 0);
}

TEST(H261Analysis, ChoosesIntraWhereItIsClearlyCalmerOrAnUpdateIsDue) {
  const Plane source(kQcif.Layout().Luma()), reference(kQcif.Layout().Luma());
  // Activities: 0 from the mean, and sqrt(2) times the shade from the prediction.
  Fill(source.At(0, 0), 16, 16, 12);
  Fill(source.At(32, 0), 16, 16, 13);
  UpdateCountdowns countdowns;
  ForEachPlace(kQcif, [&](Place place) { countdowns[place] = place.column != 4; });

  PicturePlan plan;
  PlanIntraPicture(source, false, plan);
  EXPECT_EQ(PlanPrediction(source, reference, countdowns, plan), 1);
  EXPECT_EQ((plan[{0, 0}].prediction), Prediction::kInter);
  EXPECT_EQ((plan[{0, 0}].activity), 16);
  EXPECT_EQ((plan[{2, 0}].prediction), Prediction::kIntra);
  EXPECT_EQ((plan[{4, 0}].prediction), Prediction::kIntra);
}

TEST(H261Analysis, FastLooksAtEverySecondRowOnly) {
  const Plane source(kQcif.Layout().Luma());
  // The doubled stride fills rows 1, 3 and so on up to 15. Over all rows the mean is 50 and the
  // deviation (128 * 51 + 128 * 50) / 256, cut to 50; the fast way meets black rows alone.
  macroblocks::Fill({source.Row(1), 2 * source.stride}, 16, 8, 101);
  PicturePlan plan;
  for (const bool fast : {false, true}) {
    PlanIntraPicture(source, fast, plan);
    EXPECT_EQ((plan[{0, 0}].activity), fast ? 0 : 50);
  }
}

}  // namespace
}  // namespace h261
