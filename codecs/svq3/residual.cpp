/*
 * Turns the difference between source and prediction into levels, and the prediction into the
 * picture a decoder will have. Each block is transformed while `shown` still holds its prediction,
 * then quantised, and the inverse transform is added to the same samples. Levels are appended on
 * trial: CutTo takes back those that turn out not to be sent, and the returned pattern tells which
 * ones stayed.
 */
#include "codecs/svq3/residual.h"

namespace svq3 {
namespace {

// With quadrants worth 5, 3, 0 and 0 the second falls to the first limit, and the 5 left falls to
// the other, so nothing is sent. Two quadrants worth 4 each stay.
constexpr int kLeastQuadrantWorth = 4, kLeastMacroblockWorth = 6;

constexpr Position InRows(int n) { return {n % 4 * 4, n / 4 * 4}; }

Coefficients TransformAt(const Area& plane, Position at) {
  const Area block = plane.At(at);
  return TransformDifference(block.source, block.shown);
}

// For a block whose first coefficient was sent apart and arrived as `first`.
bool CodeAc(Coefficients& block, i32 first, Quantiser quantiser, CodeList& levels, Samples shown) {
  const bool any = QuantiseAc(block, quantiser, levels);
  // Until here the block held the encoder's exact coefficient, which the decoder does not have.
  block[0] = first;
  if (any || first != 0) AddInverseTransform(block, shown);
  return any;
}

}  // namespace

int CodeWholeLuma(const Area& luma, Quantiser quantiser, CodeList& levels) {
  Coefficients blocks[16], firsts;
  for (int n = 0; n < 16; ++n) {
    blocks[n] = TransformAt(luma, InRows(n));
    firsts[n] = blocks[n][0];
  }
  firsts = TransformLumaDc(firsts);
  QuantiseLumaDc(firsts, quantiser, levels);
  firsts = InverseTransformLumaDc(firsts);

  const std::size_t beforeAc = levels.Size();
  bool anyAc = false;
  for (int n = 0; n < 16; ++n)
    anyAc |= CodeAc(blocks[n], firsts[n], quantiser, levels, luma.At(InRows(n)).shown);
  // The first coefficients lie before this mark and stay.
  if (!anyAc) levels.CutTo(beforeAc);
  return anyAc ? Pattern::kAllQuadrants : 0;
}

int CodeInterLuma(const Area& luma, Quantiser quantiser, CodeList& levels) {
  const std::size_t beforeAll = levels.Size();
  Coefficients blocks[16];
  bool hasLevels[16];
  int quadrants = 0, totalWorth = 0;
  for (int quadrant = 0; quadrant < 4; ++quadrant) {
    const std::size_t before = levels.Size();
    int worth = 0;
    for (int n = 4 * quadrant; n < 4 * quadrant + 4; ++n) {
      blocks[n] = TransformAt(luma, InQuadrants(n));
      // Adds to `worth`, which runs over the quadrant's four blocks.
      hasLevels[n] = QuantiseInterBlock(blocks[n], quantiser, levels, worth);
    }
    if (worth < kLeastQuadrantWorth) {
      levels.CutTo(before);
      continue;
    }
    quadrants |= 1 << quadrant;
    totalWorth += worth;
  }
  if (totalWorth < kLeastMacroblockWorth) {
    levels.CutTo(beforeAll);
    return 0;
  }
  // Waits until all quadrants are judged, for samples changed earlier would keep levels that were
  // cut. The bit of the quadrant is tested as well, because hasLevels stays set for a dropped one.
  for (int n = 0; n < 16; ++n)
    if (hasLevels[n] && quadrants >> n / 4 & 1)
      AddInverseTransform(blocks[n], luma.At(InQuadrants(n)).shown);
  return quadrants;
}

Pattern::Chroma CodeChroma(const std::array<Area, 2>& planes, Quantiser quantiser,
                           CodeList& levels) {
  quantiser = quantiser.OfChroma();
  const std::size_t beforeDc = levels.Size();
  Coefficients blocks[2][4], firsts[2] = {};
  bool anyDc = false;
  for (int p = 0; p < 2; ++p) {
    for (int n = 0; n < 4; ++n) {
      blocks[p][n] = TransformAt(planes[p], InQuadrants(n));
      firsts[p][n] = blocks[p][n][0];
    }
    firsts[p] = TransformChromaDc(firsts[p]);
    anyDc |= QuantiseChromaDc(firsts[p], quantiser, levels);
    // The same transform serves both ways. Both planes' first levels precede those of all other
    // coefficients.
    firsts[p] = TransformChromaDc(firsts[p]);
  }

  const std::size_t beforeAc = levels.Size();
  bool anyAc = false;
  for (int p = 0; p < 2; ++p)
    for (int n = 0; n < 4; ++n)
      anyAc |=
          CodeAc(blocks[p][n], firsts[p][n], quantiser, levels, planes[p].At(InQuadrants(n)).shown);
  if (anyAc) return Pattern::kDcAndAc;
  levels.CutTo(anyDc ? beforeAc : beforeDc);
  return anyDc ? Pattern::kDcOnly : Pattern::kNoChroma;
}

}  // namespace svq3
