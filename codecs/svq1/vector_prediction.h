#pragma once

#include "codecs/macroblocks/motion_vector_codes.h"
#include "codecs/macroblocks/vector_median.h"
#include "codecs/svq1/macroblock.h"

namespace svq1 {

// For one of the `own` vectors of a macroblock; its only vector is predicted like that of quadrant
// 0. It looks at nothing that is coded later.
inline MotionVector PredictVector(const Macroblocks& all, Place place, const Vectors& own,
                                  int quadrant) {
  const Macroblock* const here = all.Row(place.row) + place.column;
  MotionVector left;
  if (quadrant % 2 != 0)
    left = own[quadrant - 1];
  else if (place.column > 0)
    left = here[-1].vectors[quadrant + 1];
  if (quadrant >= 2) return Median(left, own[0], own[1]);
  if (place.row == 0) return left;
  const Macroblock* const above = here - all.stride;
  return Median(left, above->vectors[quadrant + 2],
                place.column + 1 < all.width ? above[1].vectors[2] : MotionVector{});
}

// Hands put() the codes of a macroblock of a predicted frame, up to its tree.
template <class Put>
void CodeHead(const Macroblocks& all, Place place, BlockType type, const Vectors& vectors,
              Put put) {
  using macroblocks::VectorCode;
  put(BlockTypeCode(type));
  const int count = type == BlockType::kOneVector ? 1 : type == BlockType::kFourVectors ? 4 : 0;
  for (int i = 0; i < count; ++i) {
    const MotionVector predicted = PredictVector(all, place, vectors, i);
    put(VectorCode(vectors[i].x - predicted.x).Then(VectorCode(vectors[i].y - predicted.y)));
  }
}

}  // namespace svq1
