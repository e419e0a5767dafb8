#pragma once

#include "codecs/svq3/level_choice.h"
#include "codecs/svq3/macroblock.h"

// Each function codes what a prediction leaves of the source, appends the levels and adds to the
// prediction what a decoder will. Those for luma answer the quadrants that have levels.
namespace svq3 {

// A block may be predicted from those before it: predict(n) is called when those are complete.
template <class Predict>
int CodeIntraBlocks(const Area& luma, Quantiser quantiser, CodeList& levels, Predict predict) {
  int quadrants = 0;
  for (int quadrant = 0; quadrant < 4; ++quadrant) {
    const std::size_t before = levels.Size();
    for (int n = 4 * quadrant; n < 4 * quadrant + 4; ++n) {
      predict(n);
      const Area area = luma.At(InQuadrants(n));
      Coefficients block = TransformDifference(area.source, area.shown);
      if (!QuantiseIntraBlock(block, quantiser, levels)) continue;
      AddInverseTransform(block, area.shown);
      quadrants |= 1 << quadrant;
    }
    if (!(quadrants >> quadrant & 1)) levels.CutTo(before);
  }
  return quadrants;
}

// The blocks' first coefficients are always sent, together; all quadrants or none have more.
int CodeWholeLuma(const Area& luma, Quantiser quantiser, CodeList& levels);

// Quadrants and macroblocks with only a few scattered levels of 1 lose them.
int CodeInterLuma(const Area& luma, Quantiser quantiser, CodeList& levels);

// Takes the quantiser of luma.
Pattern::Chroma CodeChroma(const std::array<Area, 2>& planes, Quantiser quantiser,
                           CodeList& levels);

}  // namespace svq3
