/*
 * Checks how bits are shared out among frames and which quantisers follow, by feeding in requests
 * and picture sizes and comparing the answers with fixed numbers. The requests give the data rate
 * in bytes but sizes are in bits, so 1000 at 10 frames a second leaves a frame 800 bits. The cases
 * that run whole frames call BeginFrame first and then report the picture's size, because debts
 * carry over to later frames. The last case covers the refresh cycle.
 */
#include "codecs/svq3/rate_control.h"

#include <gtest/gtest.h>

#include "codecs/svq3/refresh_cycle.h"

namespace svq3 {
namespace {

TEST(Svq3Rate, TheFirstQuantiserFollowsQualityOrDataRate) {
  // In order, a request holds quality, data rate, frames per second and key frame rate. 6000 at 15
  // frames a second is 3200 bits a frame; with nothing but key pictures the start is coarser, 25
  // instead of 20.
  for (const auto& [request, expected] : {std::pair{RateRequest{0}, 28},
                                          {{50}, 13},
                                          {{100}, 0},
                                          {{0, 6000, 15, 30}, 20},
                                          {{0, 6000, 15, 1}, 25},
                                          {{0, 1, 1000, 30}, 31},
                                          {{0, INT32_MAX, 1e-6f, 30}, 0}}) {
    RateControl rate(176, 144);
    rate.BeginFrame(request, true);
    EXPECT_EQ(rate.BeginKey(), expected);
  }
}

TEST(Svq3Rate, AMacroblockIsCoarserTheMoreThoseBeforeItSpent) {
  // Times an index of 6000 this exceeds 32 bits, so the products need an i64.
  constexpr i64 kTarget = 40'000'000;
  const PicturePlan plan{10, kTarget};
  // Three quarters of the target after three quarters of the macroblocks is exactly on course, so
  // the plan's quantiser stays.
  EXPECT_EQ(plan.At(6000, 8000, kTarget * 3 / 4, 0).quantiser, 10);
  EXPECT_EQ(plan.At(6000, 8000, kTarget, 0).quantiser, 13);
  EXPECT_EQ(plan.At(6000, 8000, 0, 4).quantiser, 4);
  EXPECT_EQ(plan.At(0, 8000, 9 * kTarget, 0).bitWeight, 92);
  EXPECT_EQ(PicturePlan{31}.At(0, 1, 0, 0).bitWeight, 49);
}

TEST(Svq3Rate, AKeyPictureIsRepaidUntilTheNextOrWithinFourSeconds) {
  // The key picture is 4000 bits over its share of 800. At a rate of 11, ten predicted pictures
  // repay 400 each; otherwise the limit is 40 frames, at 100 each. At 2 a single picture would owe
  // everything, and its target stops at 5.
  for (const auto& [keyFrameRate, target] : {std::pair{11, 400}, {1000, 700}, {0, 700}, {2, 5}}) {
    const RateRequest request{0, 1000, 10, keyFrameRate};
    RateControl rate(16, 16);
    rate.BeginFrame(request, true);
    rate.EndKey({.bits = 800 + 4000});
    rate.BeginFrame(request, false);
    EXPECT_EQ(rate.PlanPredicted().target, target);
  }
}

TEST(Svq3Rate, AKeyPictureMayTakeWhatTheFramesGetUntilItIsRepaid) {
  for (const auto& [keyFrameRate, framesPerSecond, least, most] :
       {std::tuple{20, 10.0f, 0, 20 * 800 - 500},
        {1000, 10.0f, 0, 40 * 800 - 500},
        {0, 10.0f, 0, 40 * 800 - 500},
        {20, 0.1f, 0, 80000 - 500},
        {1, 10.0f, 600, 1000}}) {
    const RateRequest request{0, 1000, framesPerSecond, keyFrameRate};
    RateControl rate(16, 16);
    rate.BeginFrame(request, true);
    // Leaves a debt of 500 bits, which lowers the upper limits below.
    rate.EndKey({.bits = 500 + static_cast<i64>(8000 / framesPerSecond)});
    EXPECT_EQ(rate.KeySizes().least, least);
    EXPECT_EQ(rate.KeySizes().most, most);
    EXPECT_EQ(rate.CutSizes().least, static_cast<i64>(6000 / framesPerSecond));
    EXPECT_EQ(rate.CutSizes().most, std::max<i64>(most / 2, 8000 / framesPerSecond));
  }
}

TEST(Svq3Rate, AKeyPictureIsTriedInStepsOfTwoAndOneBack) {
  KeySizeSearch search({7500, 12500}, 0);
  EXPECT_EQ(search.After(10, 14000), 12);
  EXPECT_EQ(search.After(12, 12501), 14);
  // Too small after a step up: the search goes back by one and ends there, whatever size 13
  // yields.
  EXPECT_EQ(search.After(14, 7499), 13);
  EXPECT_EQ(search.After(13, 20000), std::nullopt);
  EXPECT_EQ(KeySizeSearch({7500, 12500}, 0).After(10, 12500), std::nullopt);
  EXPECT_EQ(KeySizeSearch({7500, 12500}, 0).After(30, 20000), 31);
  EXPECT_EQ(KeySizeSearch({7500, 12500}, 5).After(5, 100), std::nullopt);
}

TEST(Svq3Rate, SkipsOnceASecondOfTheDataRateIsOverspentButNoFrameThatLastsAsLong) {
  const RateRequest request{0, 1000, 10, 100};
  RateControl rate(16, 16);
  rate.BeginFrame(request, true);
  rate.EndKey({.bits = 33 * 1000});
  for (const i64 bits : std::vector<i64>(20, 300)) {
    EXPECT_FALSE(rate.SkipsFrame(request));
    rate.BeginFrame(request, false);
    rate.EndPredicted(rate.PlanPredicted(), {.bits = bits});
  }
  rate.EndPredicted(rate.PlanPredicted(), {.bits = 8000});
  // This frame would last a whole second, so it is coded. A false answer changes nothing, which
  // lets the next line ask again.
  EXPECT_FALSE(rate.SkipsFrame({0, 1000, 1, 100}));
  EXPECT_TRUE(rate.SkipsFrame(request));
}

TEST(Svq3Rate, SkippingGrowsUntilItHelpsAndThenEbbs) {
  FrameSkipper skipper;
  skipper.Credit(-100);
  EXPECT_FALSE(skipper.Skips(8, 100, 1));
  skipper.Credit(-300);
  std::string frames;
  for (int n = 9; n < 26; ++n) {
    frames += skipper.Skips(n, 100, 1) ? '-' : 'P';
    // Only skipped frames bring bits back here; coded ones add nothing.
    if (frames.back() == '-') skipper.Credit(100);
  }
  EXPECT_EQ(frames, "-P-P-P-P---P-PPPP");
}

TEST(Svq3Refresh, ReachesEachMacroblockOnceInAPeriod) {
  for (const int period : {0, 1, 7, 150}) {
    RefreshCycle cycle;
    std::vector<int> counts(99);
    for (int picture = 0; picture < 2 * std::max(period, 1); ++picture) {
      const MacroblockRange due = cycle.Advance(period, 99);
      for (int index = 0; index < 99; ++index) counts[index] += due.Holds(index);
      // No picture refreshes more than one macroblock beyond the even share: a period of 7 allows
      // 15 of the 99, as 14 x 7 is 98.
      EXPECT_LE((due.end - due.first - 1) * period, 99);
    }
    EXPECT_EQ(counts, std::vector<int>(99, period > 0 ? 2 : 0));
  }
}

}  // namespace
}  // namespace svq3
