/*
 * Checks the searches, the cut and the refresh counters on QCIF pictures of noise. The fixture
 * starts with source and reference alike; a test then copies a displaced block of the reference
 * into the source, so that one known vector gives error 0 and a search that misses it shows a
 * larger error.
 */
#include "codecs/h263/analysis.h"

#include <gtest/gtest.h>

#include <memory>

#include "codecs/h263/fast_search.h"
#include "codecs/macroblocks/pictures_testing.h"

namespace h263 {
namespace {

using macroblocks::OwnedPicture;

// A reference of random samples, in which a block matches in one place only.
class H263Search : public testing::Test {
 protected:
  struct Memory {
    ReferencePicture::Memory halves;
    ThoroughSearch::Memory sums;
  };

  static OwnedPicture PictureOf(const film::Frame& frame) {
    OwnedPicture picture(kQcif.Layout());
    Copy(macroblocks::Converted(frame).luma, picture.luma, kQcif.width, kQcif.height);
    RepeatEdges(picture);
    return picture;
  }

  // Makes `vector`, in half samples, the exact match of the macroblock at `place`.
  void Move(Place place, MotionVector vector) {
    Copy(reference_.MovedLuma(place, vector), source_.luma.At(16 * place.column, 16 * place.row),
         16, 16);
  }

  Match FindThoroughly(Place place, MotionVector predictor) {
    return ThoroughSearch(source_.luma, reference_, memory_->sums).Find(place, predictor);
  }

  std::unique_ptr<Memory> memory_ = std::make_unique<Memory>();
  // The same seed gives both pictures the same samples, so a macroblock not yet moved matches at
  // the zero vector.
  OwnedPicture before_ = PictureOf(film::Noise(kQcif.width, kQcif.height, 1));
  OwnedPicture source_ = PictureOf(film::Noise(kQcif.width, kQcif.height, 1));
  // Refers to before_ and memory_, so it has to be declared after them.
  ReferencePicture reference_{before_, kQcif, memory_->halves};
  PicturePlan plan_{kQcif, kQcif};
};

TEST_F(H263Search, TheFullSearchMissesNoPositionOfItsWindow) {
  const ThoroughSearch search(source_.luma, reference_, memory_->sums);
  for (int y = -15; y <= 14; ++y)
    for (int x = -15; x <= 14; ++x) {
      // The window holds 30 by 30 whole positions: 2 to 60 across and -38 to 20 down, in half
      // samples. Across, its middle is 32 although the predictor asks for 50.
      const MotionVector vector{2 * x + 32, 2 * y - 8};
      Move({4, 4}, vector);
      ASSERT_EQ(search.Find({4, 4}, {50, -7}), (Match{vector, 0}));
    }
}

TEST_F(H263Search, ReachesHalfPositionsAtTheRimButNotBeyondTheBorder) {
  // The first case is the limit of the vectors themselves. The others lie at the left, right and
  // bottom border, where the block may reach 10.5, 10.5 and 10 samples outside.
  for (const auto& [place, predictor, vector] :
       {std::tuple<Place, MotionVector, MotionVector>{{4, 4}, {-63, -40}, {-63, -63}},
        {{0, 3}, {-32, 0}, {-21, 5}},
        {{10, 3}, {32, 0}, {21, -6}},
        {{3, 8}, {0, 32}, {1, 20}}}) {
    Move(place, vector);
    EXPECT_EQ(FindThoroughly(place, predictor), (Match{vector, 0}));
  }
  // The corner's sample matches everywhere outside it, so the search stays where it starts.
  Move({0, 0}, {-32, -32});
  // At -30 the block covers columns and rows -15 to 0, all filled with the corner's sample, so
  // going on to -32 gains nothing.
  EXPECT_EQ(FindThoroughly({0, 0}, {-32, -32}), (Match{{-30, -30}, 0}));
}

TEST_F(H263Search, TheFastOneStepsInsideTheSourceAndLendsItsVectors) {
  const FastSearch search(source_.luma, reference_, plan_);
  EXPECT_EQ(search.Find({2, 2}), (Match{{}, 0}));
  Move({2, 2}, {16, -16});
  EXPECT_EQ(search.Find({2, 2}), (Match{{16, -16}, 0}));
  // The vector moves the block by 8 samples to columns 40 to 55, which touch the edge of a source
  // 56 wide; the search has to stop short of that.
  plan_.source = {56, 144};
  EXPECT_LT(search.Find({2, 2}).vector.x, 16);

  plan_.source = kQcif;
  // A neighbour below or to the left lends in the first two cases. In the top row the one below
  // does not, nor in the left column the one to the right.
  for (const auto& [place, neighbour, lends] :
       {std::tuple<Place, Place, bool>{{3, 4}, {3, 5}, true},
        {{6, 0}, {5, 0}, true},
        {{8, 0}, {8, 1}, false},
        {{0, 6}, {1, 6}, false}}) {
    // The assignment puts the vector into the plan and moves the block by it at once. An error of
    // 0 then shows that this vector was tried.
    Move(place, plan_[neighbour].vector = {27, 13});
    EXPECT_EQ(search.Borrow(place).error == 0, lends);
  }
}

TEST_F(H263Search, OverAThirdOfNewMacroblocksIsACut) {
  for (const bool fast : {false, true})
    for (const int count : {32, 33}) {
      Copy(before_.luma, source_.luma, kQcif.width, kQcif.height);
      // White is off by 1 a sample from the highest mean allowed, 254, and much further from the
      // noise, so each painted macroblock is better off intra.
      for (int i = 0; i < count; ++i) Fill(source_.luma.At(i % 11 * 16, i / 11 * 16), 16, 16, 255);
      PicturePlan plan{kQcif, kQcif};
      EXPECT_EQ(PlanPrediction({source_.luma, reference_, fast, nullptr, memory_->sums}, plan),
                count == 32);
    }
}

TEST(H263Refresh, CountersTravelWithTheVectors) {
  // Whether macroblock 5 of a row inherits from macroblock `old`, which has one prediction left.
  const auto inherits = [](int old, int x) {
    RefreshCounters counters;
    counters.Restart(2);
    EXPECT_TRUE(counters.Predict(kQcif, {old, 0}, {}));
    return !counters.Predict(kQcif, {5, 0}, {x, -3});
  };
  // A vector of 40 is 20 samples to the right: macroblock 5 then reads columns 100 to 115, which
  // belong to 6 and 7.
  for (const auto& [x, first, last] :
       {std::array{0, 5, 5}, {1, 5, 6}, {-32, 4, 5}, {40, 6, 7}, {-33, 3, 4}})
    for (int old = 2; old < 9; ++old) EXPECT_EQ(inherits(old, x), old >= first && old <= last) << x;
}

}  // namespace
}  // namespace h263
