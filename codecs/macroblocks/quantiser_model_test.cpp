/*
 * Drives the model through pictures with known bit costs and checks the quantisers and parameters
 * that come back. One test follows four macroblocks by hand; the other hands on what is learned
 * through three pictures and expects the last to meet its budget.
 */
#include "codecs/macroblocks/quantiser_model.h"

#include <gtest/gtest.h>

#include <vector>

namespace macroblocks {
namespace {

TEST(QuantiserModel, FollowsItsFormulas) {
  const std::vector<u16> activities{10, 20, 0, 30};
  QuantiserModel model({}, {activities, 200, 0.25, 1});
  // Weights 5.5, 10.5, 0.5, 15.5; sqrt(256 x 0.5 x 10 x 730 / (200 x 5.5)) = 29.1
  EXPECT_EQ(model.Quantiser(), 15);
  // Activities are twice the formula's s, so 10 means s = 5. The samples are 20 x 15^2 / (256 x
  // 5^2) = 0.703125 for K and 8 / 256 for C.
  model.AfterMacroblock(15, 28, 20);
  EXPECT_FLOAT_EQ(model.Learned().texture, 0.75 * 0.5 + 0.25 * 0.703125 / 2);
  EXPECT_FLOAT_EQ(model.Learned().overhead, 0.25 * 0.03125 / 2);
  // sqrt(256 x 0.4629 x 20 x 675 / (169 x 10.5)) = 30.03
  EXPECT_EQ(model.Quantiser(), 15);

  const f32 texture = model.Learned().texture;
  model.AfterMacroblock(31, 130, 125);  // a sample of 4.69
  EXPECT_EQ(model.Learned().texture, texture);
  EXPECT_EQ(model.Quantiser(), 1);
  model.Spend(40);
  // Of the 200 bits, 28 + 130 + 40 are gone. The 2 left are far too few for an activity of 30.
  model.AfterMacroblock(1, 0, 0);
  EXPECT_EQ(model.Quantiser(), 31);
}

TEST(QuantiserModel, LearnsTheCostsAndThenMeetsItsBudget) {
  std::vector<u16> activities;
  for (int i = 0; i < 99; ++i) activities.push_back(static_cast<u16>(i < 90 ? 5 + i * 7 % 23 : 0));
  for (const f64 budget : {6000, 40000}) {
    QuantiserModel::Parameters learned;
    int spent = 0;
    for (int picture = 0; picture < 3; ++picture) {
      QuantiserModel model(learned, {activities, budget, budget / 25344});
      spent = 0;
      for (const int activity : activities) {
        const int quantiser = model.Quantiser();
        ASSERT_TRUE(quantiser >= 1 && quantiser <= 31);
        // Costs of K = 1.5 and C = 8 / 256; the 4 turns the squared activity into s^2.
        const int texture = 256 * 3 / 2 * activity * activity / (4 * quantiser * quantiser);
        model.AfterMacroblock(quantiser, texture + 8, texture);
        spent += texture + 8;
      }
      learned = model.Learned();
    }
    EXPECT_NEAR(spent, budget, budget / 50);
    EXPECT_NEAR(learned.texture, 1.5, 0.1);
    EXPECT_NEAR(learned.overhead, 8 / 256.0, 1e-6);
  }
}

}  // namespace
}  // namespace macroblocks
