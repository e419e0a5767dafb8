#pragma once

#include "codecs/h263/picture_format.h"
#include "codecs/macroblocks/vector_median.h"

namespace h263 {

struct MacroblockPlan {
  bool intra = false;
  MotionVector vector = {};  // in half samples; 0 for an intra macroblock
  u8 activity = 0;           // the mean error of the prediction, or deviation from the mean
};

// How each macroblock of a picture is to be coded. Those that the source does not reach are flat;
// a predicted picture leaves them out.
struct PicturePlan {
  PictureFormat format;
  Size source;
  MacroblockMap<MacroblockPlan> macroblocks = {};

  MacroblockPlan& operator[](Place place) { return macroblocks[place]; }
  const MacroblockPlan& operator[](Place place) const { return macroblocks[place]; }

  bool Covers(Place place) const {
    return place.column < source.Columns() && place.row < source.Rows();
  }
  bool LeavesOut(Place place) const { return !macroblocks[place].intra && !Covers(place); }

  // ITU-T H.263, 6.1.1: the median of the vectors to the left, above, and above to the right.
  MotionVector PredictedVector(Place place) const {
    const auto [column, row] = place;
    const auto at = [&](int x, int y) {
      return x < 0 || x == format.Columns() ? MotionVector{} : macroblocks[{x, y}].vector;
    };
    const MotionVector left = at(column - 1, row);
    if (row == 0 || HasGobHeader(row)) return left;
    return Median(left, at(column, row - 1), at(column + 1, row - 1));
  }
};

}  // namespace h263
