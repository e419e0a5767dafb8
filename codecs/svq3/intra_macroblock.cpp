/*
 * Codes a macroblock from samples already present in its own picture, and estimates what that
 * would cost. The normal path first codes luma as sixteen 4 x 4 blocks, writing predictions, modes
 * and levels as it goes. It then compares their summed cost with the whole-macroblock modes, and a
 * cheaper one replaces that result before chroma is added. The refresh path starts from flat grey
 * instead, and the estimate changes neither samples nor map.
 */
#include "codecs/svq3/intra_macroblock.h"

#include <climits>
#include <optional>

#include "codecs/macroblocks/block_difference.h"
#include "codecs/svq3/intra_prediction.h"
#include "codecs/svq3/residual.h"

namespace svq3 {
namespace {

using macroblocks::BlockDeviation;
using macroblocks::BlockDifference;

// Whole macroblocks and chroma are predicted across the ends of slices.
Neighbours InPicture(const Site& site) { return {site.at.y > 0, site.at.x > 0}; }

// The instruction leaves one sum of absolute differences for each 8 bytes, so the two halves are
// added.
int Difference(__m128i block, const PredictedBlock& prediction) {
  const __m128i sums = _mm_sad_epu8(block, std::bit_cast<__m128i>(prediction));
  return _mm_cvtsi128_si32(sums) + _mm_extract_epi16(sums, 4);
}

// Predicts block n in the first of its cheapest modes, and answers the cost.
int PredictCheapest(const Site& site, int n, int rankCost, BlockMap& map, Macroblock& coded) {
  const Area area = site.luma.At(InQuadrants(n));
  const Position at{site.at.x + InQuadrants(n).x, site.at.y + InQuadrants(n).y};
  // These lookups see the modes that earlier calls stored, so each block must reach the map before
  // the blocks below it and to its right are predicted.
  const BlockMode above = map.ModeAt(at.x, at.y - 4), left = map.ModeAt(at.x - 4, at.y);
  const auto& ranks = kModeRanks[above][left];
  const auto predictions = PredictBlock(area.shown, {above != kNoBlock, left != kNoBlock});
  const __m128i source = macroblocks::Gather<4, macroblocks::Pattern::kAll>(area.source);

  constexpr int kModeBits = 3;
  int best = INT_MAX;  // the cost, and below it the mode
  for (int mode = 0; mode < kBlockModes; ++mode) {
    // Rank 9 marks a mode without its neighbours. Every table entry ranks kDc below kBlockModes,
    // so at least one mode passes.
    if (ranks[mode] >= kBlockModes) continue;
    const int cost = Difference(source, predictions[mode]) + rankCost * ranks[mode];
    // With the mode in the low 3 bits, one comparison orders by cost and then by lower mode: cost
    // 70 with mode 2 becomes 562, and 562 % 8 gives 2, 562 >> 3 gives 70.
    best = std::min(best, cost << kModeBits | mode);
  }
  const auto mode = static_cast<BlockMode>(best % (1 << kModeBits));
  for (int y = 0; y < 4; ++y) StoreLittle(area.shown.Row(y), predictions[mode][y]);
  map.Store(at, PartitionsOf(k4x4), {}, mode);
  coded.modeRanks[n] = ranks[mode];
  return best >> kModeBits;
}

// Answers the sum of the blocks' costs.
int CodeInBlocks(const Site& site, Quantiser quantiser, BlockMap& map, Macroblock& coded) {
  int cost = 0;
  coded.kind = Macroblock::kIntra4x4;
  coded.pattern.quadrants = CodeIntraBlocks(site.luma, quantiser, coded.levels, [&](int n) {
    cost += PredictCheapest(site, n, kModeRankCosts[quantiser.number], map, coded);
  });
  return cost;
}

// The cheapest mode below that cost; of equal ones the last.
std::optional<WholeMode> CheaperWholeMode(const Site& site, int cost) {
  const Neighbours has = InPicture(site);
  std::optional<WholeMode> best;
  for (const auto& [mode, possible] : {std::pair{WholeMode::kPlane, has.above && has.left},
                                       {WholeMode::kHorizontal, has.left},
                                       {WholeMode::kVertical, has.above}}) {
    if (!possible) continue;
    u8 samples[kMacroblockSize * kMacroblockSize];
    const Samples prediction{samples, kMacroblockSize};
    // Goes to a scratch buffer, as the plane already holds the blocks' result. The prediction
    // reads just the row above and the column to the left, which that result has not touched.
    PredictWholeLuma(mode, site.luma.shown, prediction);
    const int difference = BlockDifference<16, 16>(site.luma.source, prediction);
    // Being strict, this keeps the blocks on a tie with them, and the earlier candidate on a tie
    // between modes.
    if (difference < cost) cost = difference, best = mode;
  }
  return best;
}

}  // namespace

void CodeIntraMacroblock(const Site& site, Quantiser quantiser, BlockMap& map, Macroblock& coded) {
  if (const auto mode = CheaperWholeMode(site, CodeInBlocks(site, quantiser, map, coded))) {
    coded.kind = Macroblock::kIntra16x16;
    coded.wholeMode = *mode;
    // Drops the levels that the blocks appended; this must come before luma and chroma append
    // theirs.
    coded.levels.CutTo(0);
    // Replaces the block modes stored during the first attempt, which later neighbours would
    // otherwise use to look up their ranks.
    map.StoreUnmoved(site.at);
    PredictWholeLuma(*mode, site.luma.shown, site.luma.shown);
    coded.pattern.quadrants = CodeWholeLuma(site.luma, quantiser, coded.levels);
  }
  for (const Area& plane : site.chroma) PredictChroma(plane.shown, InPicture(site));
  coded.pattern.chroma = CodeChroma(site.chroma, quantiser, coded.levels);
}

void CodeRefreshMacroblock(const Site& site, Quantiser quantiser, BlockMap& map,
                           Macroblock& coded) {
  coded.kind = Macroblock::kRefresh;
  map.StoreUnmoved(site.at);
  macroblocks::Fill(site.luma.shown, 16, 16, kMiddleSample);
  for (const Area& plane : site.chroma) macroblocks::Fill(plane.shown, 8, 8, kMiddleSample);
  // The callback does nothing because the grey filled in above already serves as every block's
  // prediction.
  coded.pattern.quadrants = CodeIntraBlocks(site.luma, quantiser, coded.levels, [](int) {});
  coded.pattern.chroma = CodeChroma(site.chroma, quantiser, coded.levels);
}

// As if each block were predicted by its own mean, or all of them by the mean of the edges.
int EstimateIntraCost(const Site& site, int bitWeight) {
  const auto& [source, shown] = site.luma;
  int fromOwnMeans = 0;
  for (int y = 0; y < kMacroblockSize; y += 4)
    for (int x = 0; x < kMacroblockSize; x += 4) {
      const ConstSamples block = source.At(x, y);
      fromOwnMeans += BlockDeviation<4, 4>(block, macroblocks::BlockSum<4, 4>(block) / 16);
    }
  const int fromEdges = BlockDeviation<16, 16>(
      source, MeanOfEdges(shown.Row(-1), shown.At(-1, 0), kMacroblockSize, InPicture(site)));
  // With bitWeight 10, deviations of 500 from the own means and 1000 from the edges give 3780 and
  // 4070, so the answer is 3780.
  return std::min(4 * fromOwnMeans + 18 * bitWeight + 1600, 4 * fromEdges + 7 * bitWeight);
}

}  // namespace svq3
