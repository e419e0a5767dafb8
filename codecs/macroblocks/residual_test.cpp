/*
 * Checks the quantiser and the residual against plain integer formulas and values worked out by
 * hand. The quantiser is tried on its own first, over its whole range and in both CPU forms; then
 * flat and noisy macroblocks go through construction, Quantise and Rebuild, and the rebuilt
 * samples are compared.
 */
#include "codecs/macroblocks/residual.h"

#include <gtest/gtest.h>

#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/zigzag.h"
#include "support/cpu.h"

namespace macroblocks {
namespace {

// Tries 64 consecutive coefficients at once. Levels and nonZero are in zigzag order, coefficients
// in raster order, hence the two kinds of index.
void ExpectLevelsFrom(int first, int quantiser) {
  const int even = quantiser % 2 == 0;
  QuantisedBlock block;
  for (int i = 0; i < 64; ++i) block.coefficients[i] = static_cast<i16>(first + i);
  Quantise(block, quantiser, false);
  for (int k = 0; k < 64; ++k) {
    const int coefficient = first + kZigzag[k], sign = coefficient < 0 ? -1 : 1;
    // With quantiser 4, a coefficient of 30 gets level (30 - 4 + 1) / 8 = 3 and comes back as 4 x
    // 7 - 1 = 27. Below the quantiser the level is 0.
    const int level =
        std::clamp((std::abs(coefficient) - quantiser + even) / (2 * quantiser), 0, 127);
    const int restored = level == 0 ? 0 : quantiser * (2 * level + 1) - even;
    ASSERT_EQ(std::tuple(block.levels[k], block.nonZero >> k & 1, block.coefficients[kZigzag[k]]),
              std::tuple(sign * level, u64{level != 0}, sign * restored))
        << coefficient << " by " << quantiser;
  }
}

TEST(MacroblockQuantiser, EveryCoefficientGetsItsLevelInBothForms) {
  for (const Cpu cpu : {Cpu::kPlain, Cpu::kAvx2}) {
    const auto limit = LimitCpu(cpu);
    // A failed ASSERT leaves just the helper, so the macro is needed to stop the loops too.
    for (int quantiser = 1; quantiser <= 31; ++quantiser)
      for (int first = -2048; first < 2048; first += 64)
        ASSERT_NO_FATAL_FAILURE(ExpectLevelsFrom(first, quantiser));
  }
}

TEST(MacroblockQuantiser, FindsTheFinestThatCutsNoLevel) {
  // The pairs sit at the edge of level 127: 256 by 1 gives 255 / 2 = 127, but 257 would give 128
  // and needs 2.
  for (const auto& [coefficient, quantiser] :
       {std::pair{256, 1}, {257, 2}, {-512, 2}, {-513, 3}, {1798, 7}, {1799, 8}, {-2040, 8}})
    for (const int place : {0, 1, 63}) {
      Block block{};
      block[place] = static_cast<i16>(coefficient);
      EXPECT_EQ(FinestFittingQuantiser(block, false), quantiser) << coefficient;
      // An intra block's first coefficient has a code of its own, so it does not raise the
      // quantiser.
      EXPECT_EQ(FinestFittingQuantiser(block, true), place == 0 ? 1 : quantiser) << coefficient;
    }
}

TEST(MacroblockQuantiser, FollowsTheQuality) {
  for (const auto& [quality, quantiser] :
       {std::pair{0u, 31}, {256, 19}, {511, 8}, {512, 8}, {1023, 1}, {1061, 1}, {UINT32_MAX, 1}})
    EXPECT_EQ(QuantiserOfQuality(quality), quantiser) << quality;
}

OwnedPicture FlatMacroblock(u8 value) {
  OwnedPicture picture({16, 16});
  for (const Samples block : picture.Blocks(0, 0)) Fill(block, 8, 8, value);
  return picture;
}

MacroblockSamples BlocksIn(const ConstPicture& picture) { return picture.Blocks(0, 0); }

TEST(MacroblockResidual, IntraMeansAreHeldToWhatCanBeSent) {
  // Black is sent as 1 and white as 254, while 128 travels as code 255 and still shows as 128.
  for (const auto& [value, code, shown] :
       {std::tuple{0, 1u, 1}, {77, 77, 77}, {128, 255, 128}, {255, 254, 254}}) {
    const OwnedPicture picture = FlatMacroblock(static_cast<u8>(value));
    Residual residual(BlocksIn(picture));
    EXPECT_EQ(residual.Quantise(1), 1);
    EXPECT_EQ(residual.Pattern(), 0u);
    EXPECT_EQ(residual.Blocks()[5].IntraMeanCode(), code);
    residual.Rebuild(picture.Blocks(0, 0));
    EXPECT_EQ(picture.cr.Row(7)[7], shown);
  }
}

TEST(MacroblockResidual, ChromaRaisesTheQuantiserAndIsCutOnlyAtTheLimit) {
  const OwnedPicture prediction = FlatMacroblock(20), source = FlatMacroblock(20);
  Fill(source.cb, 8, 8, 140);
  // The difference of 120 makes a first coefficient of 960. Quantiser 3 would need level 159; 4
  // gives 119. Held to 3, the level is cut to 127 and restores 765, or about 96 above the
  // prediction's 20.
  for (const auto& [coarsest, quantiser, shown] : {std::tuple{31, 4, 140}, {3, 3, 116}}) {
    Residual residual(BlocksIn(source), BlocksIn(prediction));
    EXPECT_EQ(residual.Quantise(1, coarsest), quantiser);
    // Cb is block 4, and 32 >> 4 = 2.
    EXPECT_EQ(residual.Pattern(), 2u);
    const OwnedPicture rebuilt({16, 16});
    residual.Rebuild(rebuilt.Blocks(0, 0));
    EXPECT_NEAR(rebuilt.cb.Row(3)[4], shown, 1);
    EXPECT_EQ(CopyOf(rebuilt.luma), CopyOf(prediction.luma));
  }
}

TEST(MacroblockResidual, RebuildsInTheOrderThatTheRuleChooses) {
  const OwnedPicture source = Converted(film::Noise(128, 16, 1)), rebuilt({16, 16});
  for (int column = 0; column < 8; ++column) {
    Residual residual(ConstPicture(source).Blocks(column, 0));
    residual.Quantise(3);
    // This must be a copy taken before Rebuild, which overwrites the coefficients.
    auto blocks = residual.Blocks();
    residual.Rebuild(rebuilt.Blocks(0, 0), [](u64) { return PassOrder::kColumnsFirst; });
    for (int b = 0; b < kBlocksInMacroblock; ++b) {
      InverseDct(blocks[b].coefficients, PassOrder::kColumnsFirst);
      for (int i = 0; i < 64; ++i)
        ASSERT_EQ(rebuilt.Blocks(0, 0)[b].Row(i / 8)[i % 8],
                  reference::Clipped(blocks[b].coefficients[i]));
    }
  }
}

}  // namespace
}  // namespace macroblocks
