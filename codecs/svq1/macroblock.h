#pragma once

#include "codecs/svq1/code_tables.h"

namespace svq1 {

// Half pels, by quadrant.
using Vectors = std::array<MotionVector, 4>;

// What the motion search found. The errors are sums of absolute differences.
struct Motion {
  MotionVector whole;
  Vectors quadrants;
  int stillError = 0, wholeError = 0, quadrantsError = 0;
};

struct Macroblock {
  int refreshNumber = 0;  // its place in the order of the gradual refresh, for good
  Motion motion;
  BlockType type = BlockType::kIntra;
  bool maySkip = false;
  Vectors vectors;   // zero unless it is predicted
  int headBits = 0;  // its type's code and its vectors', as they were when the type was decided
};

// One plane's, row by row.
using Macroblocks = macroblocks::PlaneOf<Macroblock>;

struct Place {
  int column, row;

  MotionVector Corner() const { return {column * kMacroblockSize, row * kMacroblockSize}; }
};

template <class Action>
void ForEachMacroblock(const Macroblocks& all, Action action) {
  for (int row = 0; row < all.height; ++row)
    for (int column = 0; column < all.width; ++column)
      action(Place{column, row}, all.Row(row)[column]);
}

}  // namespace svq1
