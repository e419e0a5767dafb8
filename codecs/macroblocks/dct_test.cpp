/*
 * Holds the transforms against cosine sums worked out directly, and their vector forms against the
 * plain ones. Both forms run on the same fixed set of blocks and must agree exactly, while a small
 * tolerance is left towards the cosine sums. A last test checks the rounding of the inverse's
 * weights by itself.
 */
#include "codecs/macroblocks/dct.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "codecs/macroblocks/dct_passes.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/macroblocks/quantiser.h"
#include "codecs/zigzag.h"
#include "support/cpu.h"

namespace macroblocks {
namespace {

// The factors make the squares of the 8 values add up to 1: for frequency 0 they are 8 times 1/8.
f64 Basis(int frequency, int at) {
  return std::cos((2 * at + 1) * frequency * std::numbers::pi / 16) *
         (frequency ? 0.5 : 0.5 / std::sqrt(2));
}

// Random differences, and for each coefficient the block that makes it largest.
std::vector<Block> TestBlocks() {
  std::vector<Block> blocks(64 + 200);
  // Samples with the sign of the basis function add only positive terms to coefficient k. For k =
  // 0 all are 255, which gives the extreme of 2040.
  for (int k = 0; k < 64; ++k)
    for (int i = 0; i < 64; ++i)
      blocks[k][i] = Basis(k % 8, i % 8) * Basis(k / 8, i / 8) > 0 ? 255 : -255;
  std::mt19937 random(1);
  for (int n = 64; n < 64 + 200; ++n) {
    const int range = n % 2 ? 255 : 20;
    // With a range of 20 the remainders 0 to 40 become -20 to 20; the cast restores the sign after
    // the unsigned subtraction.
    for (i16& value : blocks[n]) value = static_cast<i16>(random() % (2 * range + 1) - range);
  }
  return blocks;
}

TEST(MacroblockDct, ForwardIsTheTruncatedCosineSumInBothForms) {
  std::array<f64, 64> basis;
  for (int i = 0; i < 64; ++i) basis[i] = Basis(i / 8, i % 8);
  for (const Block& samples : TestBlocks()) {
    Block vector = samples, plain = samples;
    ForwardDct(vector);
    // The limit has to come after the first call, or both calls would run the plain form.
    const auto limit = LimitCpu(Cpu::kPlain);
    ForwardDct(plain);
    ASSERT_EQ(vector, plain);
    for (int k = 0; k < 64; ++k) {
      f64 sum = 0;
      for (int i = 0; i < 64; ++i)
        sum += samples[i] * basis[k % 8 * 8 + i % 8] * basis[k / 8 * 8 + i / 8];
      // Truncation may only bring a value nearer to zero, and by less than one: 7.9 becomes 7 and
      // -7.9 becomes -7. The small margins are for float errors.
      ASSERT_LE(std::abs(plain[k]), std::abs(sum) + 0.001);
      ASSERT_NEAR(plain[k], sum, 1.001);
    }
  }
}

TEST(MacroblockDct, InverseIsWithinOneOfTheCosineSumInBothFormsAndOrders) {
  int quantiser = 0, ordersDiffer = 0;
  for (const Block& samples : TestBlocks()) {
    quantiser = quantiser % 31 + 1;
    QuantisedBlock block{{}, 0, samples};
    ForwardDct(block.coefficients);
    // The inverse has room for what quantising leaves, not for any coefficients, so its input is
    // made by way of ForwardDct and Quantise.
    Quantise(block, quantiser, false);
    reference::Block levels;
    // The levels are in zigzag order, while the reference is given them by their place in the
    // block.
    for (int k = 0; k < 64; ++k) levels[kZigzag[k]] = block.levels[k];
    const reference::Block exact = reference::CosineSum(levels, quantiser, false);

    std::vector<Block> results;
    for (const PassOrder order : {PassOrder::kRowsFirst, PassOrder::kColumnsFirst}) {
      Block vector = block.coefficients, plain = vector;
      InverseDct(vector, order);
      const auto limit = LimitCpu(Cpu::kPlain);
      InverseDct(plain, order);
      ASSERT_EQ(vector, plain);
      for (int i = 0; i < 64; ++i)
        ASSERT_NEAR(std::clamp<int>(plain[i], -255, 255), std::clamp(exact[i], -255, 255), 1);
      results.push_back(plain);
    }
    ordersDiffer += results[0] != results[1];
  }
  // Without one block on which the orders differ, an inverse that ignored its order would pass
  // too.
  EXPECT_GT(ordersDiffer, 0);
}

TEST(MacroblockDct, EdgeWeightsInTwoPartsAreRoundedAsTheWholeProduct) {
  for (int coefficient = 0; coefficient < 2048; ++coefficient) {
    const f32 fraction = coefficient * kInverseWeights.fraction[1];
    const long whole = std::lrint(coefficient * kInverseWeights.whole[1]);
    const long exact = std::lround(coefficient * 256 / std::numbers::sqrt2);
    // First the vector form's way of rounding, then that of the plain form.
    ASSERT_EQ(whole + std::lrint(fraction), exact);
    ASSERT_EQ(whole + static_cast<long>(fraction + 0.5f), exact);
  }
}

}  // namespace
}  // namespace macroblocks
