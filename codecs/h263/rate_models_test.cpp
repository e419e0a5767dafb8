/*
 * Exercises the two rate models by themselves, with made-up bit counts instead of coded pictures.
 * TimingModel proposes a quantiser and is told the size that it would give, until it is content;
 * BufferModel is fed frame sizes and asked for targets and quantiser limits.
 */
#include <gtest/gtest.h>

#include "codecs/h263/buffer_model.h"
#include "codecs/h263/timing_model.h"

namespace h263 {
namespace {

constexpr DataRate kRate{8000, 0.125};  // 1000 bits a frame

// For a picture that comes to `work` bits divided by its quantiser.
TimingModel::Trial Settle(TimingModel& model, bool intra, int base, f64 work) {
  TimingModel::Trial trial = model.Begin(intra, base);
  while (model.Adjust(trial, kRate, work / trial.quantiser)) continue;
  return trial;
}

TEST(H263TimingModel, FindsTheQuantiserThatSuitsTheLead) {
  TimingModel model;
  EXPECT_EQ(Settle(model, true, 8, 10).quantiser, 1);
  EXPECT_EQ(Settle(model, false, 8, 1e9).quantiser, 31);
  // 1615 bits leave a lead of 2.8 s, which allows 1526 and 8.6 in 100 more.
  const TimingModel::Trial busy = Settle(model, false, 8, 21000);
  EXPECT_EQ(busy.quantiser, 13);

  model.Remember(busy);
  // After a picture that settled at 13, ten bits of work bring the quantiser down only to 9, while
  // an intra picture still begins at its own base.
  EXPECT_EQ(Settle(model, false, 8, 10).quantiser, 9);
  EXPECT_EQ(model.Begin(true, 4).quantiser, 4);
}

TEST(H263TimingModel, RefusesWhatLeavesNoLeadUntilTimeHasPassed) {
  TimingModel model;
  const auto predicted = model.Begin(false, 8), intra = model.Begin(true, 8);
  EXPECT_TRUE(model.Accepts(predicted, kRate, 20000));
  EXPECT_FALSE(model.Accepts(predicted, kRate, 20001));
  EXPECT_TRUE(model.Accepts(intra, kRate, 22000));

  model.Count(kRate, 24001);
  int waited = 0;
  // Each round lets a frame's time pass for a single bit; the bound of 99 ends the loop if the
  // model keeps refusing.
  for (; !model.Accepts(predicted, kRate, 1000) && waited < 99; ++waited) model.Count(kRate, 1);
  EXPECT_EQ(waited, 27);
}

TEST(H263BufferModel, PredictedPicturesPayForAKeyFrame) {
  BufferModel model(10);
  for (int frame = 0; frame < 25; ++frame) model.Count(kRate, 1000);
  BufferModel unburdened = model;
  const auto instalmentAfterKeyFrame = [&](f64 bits, u32 framesSinceLast) {
    model.CountKeyFrame(kRate, bits, framesSinceLast);
    unburdened.Count(kRate, bits);
    EXPECT_EQ(model.Target(kRate, true, kQcif), unburdened.Target(kRate, true, kQcif));
    return unburdened.Target(kRate, false, kQcif) - model.Target(kRate, false, kQcif);
  };
  // 4000 bits are 3000 above a frame's share, and 300 is a tenth of that. Four such instalments
  // leave 1800, a tenth of which is 180, and the 2000 bits add a tenth of their own excess of
  // 1000.
  EXPECT_EQ(instalmentAfterKeyFrame(4000, 25), 300);
  EXPECT_EQ(instalmentAfterKeyFrame(2000, 4), 100 + 180);
}

TEST(H263BufferModel, LimitsTheQuantisersWhileTheirMeanIsFine) {
  PicturePlan plan{kQcif, kQcif};
  plan[{0, 0}].activity = 95;
  BufferModel model(10);
  const auto limited = [&](DataRate rate) {
    return model.FinestQuantisers(rate, plan)[{0, 0}] == 8;
  };
  EXPECT_FALSE(limited(kRate));
  EXPECT_TRUE(limited({30000, 1}));
  model.Learn({}, 3, 1);
  EXPECT_TRUE(limited(kRate));
  // A count of zero must leave the earlier result in force: 3 over 1 limits, 7 over 2 does not.
  model.Learn({}, 0, 0);
  EXPECT_TRUE(limited(kRate));
  model.Learn({}, 7, 2);
  EXPECT_FALSE(limited(kRate));
}

}  // namespace
}  // namespace h263
