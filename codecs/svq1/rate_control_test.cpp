/*
 * Plays invented bit counts through the rate control and checks the budgets and scales that come
 * out, then checks at which errors a scene cut is seen. Spend makes one frame's calls in the order
 * RateControl needs, and most rate tests chain such frames on one object, so a scale can depend on
 * what earlier frames spent.
 */
#include "codecs/svq1/rate_control.h"

#include <gtest/gtest.h>

#include "codecs/svq1/scene_cuts.h"

namespace svq1 {
namespace {

constexpr ByPlane<int> kQcif{99, 9, 9};
constexpr RateRequest kTenThousand{.dataRate = 10000};  // 68 bits for a macroblock, and 44 over

// Answers the scale with which each plane began.
ByPlane<f32> Spend(RateControl& rate, RateRequest request, int number, bool isKey,
                   ByPlane<int> bitsOfMacroblock, f32 meanError = 1) {
  ByPlane<f32> scales;
  i64 total = 44;
  rate.BeginFrame(request, {}, number, isKey);
  // The header takes the 44 bits that whole budgets leave over, so 68 bits for each macroblock add
  // nothing to the balance.
  rate.CountHeader(44);
  for (int p = 0; p < kPlanes; ++p) {
    scales[p] = rate.BeginPlane(p);
    for (int i = 0; i < kQcif[p]; ++i) rate.CountMacroblock(bitsOfMacroblock[p]);
    rate.EndPlane(kQcif[p] * bitsOfMacroblock[p], meanError);
    total += kQcif[p] * bitsOfMacroblock[p];
  }
  rate.CountDelivered(total, 0);
  return scales;
}

TEST(Svq1Rate, BudgetsAreHeldToWhatTheyCanBe) {
  for (const auto& [dataRate, budget] :
       {std::pair{10000, 68}, {1, 1}, {INT32_MAX, 65535}, {0, 0}}) {
    RateControl rate(kQcif);
    rate.BeginFrame({.dataRate = dataRate}, {}, 0, true);
    EXPECT_EQ(rate.Budget(), budget);
  }
}

TEST(Svq1Rate, AQualityFixesTheScaleAndChromaFollowsItsShareOfTheBits) {
  RateControl rate(kQcif);
  EXPECT_EQ(Spend(rate, {.quality = 100}, 0, true, {90, 1, 90}), (ByPlane<f32>{0, 0, 0}));
  EXPECT_EQ(Spend(rate, {.quality = 15}, 1, false, {90, 1, 90})[kLuma], 4.73f);
  // Frames 1 to 5 are one window. The first chroma plane's share is 9 x 16 / 8954, far below 0.6,
  // so its ratio falls to 0.84375. The second's is 1.45, but without a data rate a ratio stays at
  // most 1.
  for (int n = 2; n <= 5; ++n)
    EXPECT_EQ(Spend(rate, {.quality = 50}, n, false, {90, 1, 90}),
              (ByPlane<f32>{1.09f, 1.09375f, 1.09375f}));
  EXPECT_EQ(Spend(rate, {.quality = 50}, 6, false, {}), (ByPlane<f32>{1.09f, 0.90625f, 1.09375f}));
}

TEST(Svq1Rate, TheScaleFollowsTheBalanceAndAKeyFramesDebtComesInShares) {
  RateControl rate(kQcif);
  // The offset at the start is 20 x 32000 / 680 bits, and 2000 bits make a scale of 1.
  EXPECT_EQ(Spend(rate, kTenThousand, 0, true, {68, 68, 68})[kLuma], 0.46875f);
  EXPECT_EQ(Spend(rate, kTenThousand, 20, false, {88, 68, 68})[kLuma], 0);
  EXPECT_EQ(Spend(rate, kTenThousand, 21, false, {48, 68, 68})[kLuma], 1);
  // 99 times 600 bits over the budget make a debt of 59400. A sixtieth of it, 990 bits, is charged
  // to each later frame and raises the scale by a half.
  EXPECT_EQ(Spend(rate, kTenThousand, 22, true, {668, 68, 68}), (ByPlane<f32>{0, 0, 0}));
  for (int n = 1; n <= 2; ++n)
    EXPECT_EQ(Spend(rate, kTenThousand, 22 + n, false, {68, 68, 68})[kLuma], 0.5f * n);
}

TEST(Svq1Rate, BitsKeepTheirWorthBehindBlack) {
  RateControl rate(kQcif);
  Spend(rate, kTenThousand, 0, true, {68, 68, 68});
  // Mean errors are held at 1 or more; if they sank toward 0 here, the 1980 bits that frame 30
  // overspends would not raise the scale.
  for (int n = 20; n < 30; ++n) Spend(rate, kTenThousand, n, false, {68, 68, 68}, 0);
  Spend(rate, kTenThousand, 30, false, {88, 68, 68}, 0);
  EXPECT_EQ(Spend(rate, kTenThousand, 31, false, {68, 68, 68})[kLuma], 1);
}

TEST(Svq1SceneCuts, AreMuchErrorOrMuchMoreThanInTheLastThreeFrames) {
  SceneCuts cuts;
  std::string seen;
  for (const int error :
       {10588, 10589, 100, 1764, 0, 2346, 3121, 3000, 1000, 1000, 3900, 1, 1, 1, 1765})
    seen += cuts.IsCut(10 * error, 10, 50) ? 'C' : '.';
  EXPECT_EQ(seen, ".C....C.......C");
}

}  // namespace
}  // namespace svq1
