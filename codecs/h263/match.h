#pragma once

#include "codecs/h263/reference_picture.h"
#include "codecs/macroblocks/block_difference.h"

// What the two motion searches share.
namespace h263 {

struct Match {
  MotionVector vector;  // in half samples
  int error;            // the sum of the absolute differences of the samples that count

  bool operator==(const Match&) const = default;
};

// The eight neighbours in the order in which they are tried; of equal ones the first wins.
constexpr MotionVector kRing[] = {{1, 0},  {1, -1}, {0, -1}, {-1, -1},
                                  {-1, 0}, {-1, 1}, {0, 1},  {1, 1}};

// Compares one macroblock of the source with the reference, and keeps the best match. That begins
// with `start`.
template <macroblocks::Pattern Kind>
class Matcher {
 public:
  Matcher(const ConstPlane& source, const ReferencePicture& reference, Place place,
          MotionVector start)
      : reference_(reference), place_(place), block_(LumaAt(source, place)) {
    best = {start, ErrorAt(start)};
  }

  int ErrorAt(MotionVector vector) const {
    return macroblocks::BlockDifference<16, 16, Kind>(block_, reference_.MovedLuma(place_, vector));
  }

  void Try(MotionVector vector) {
    if (const int error = ErrorAt(vector); error < best.error) best = {vector, error};
  }

  // Around the best match, at so many half samples: where allowed(vector, direction) holds.
  template <class Allowed>
  void TryRing(int distance, Allowed allowed) {
    const MotionVector centre = best.vector;
    for (const MotionVector direction : kRing) {
      const MotionVector vector{centre.x + distance * direction.x,
                                centre.y + distance * direction.y};
      if (allowed(vector, direction)) Try(vector);
    }
  }

  Match best;

 private:
  const ReferencePicture& reference_;
  Place place_;
  macroblocks::ConstSamples block_;
};

}  // namespace h263
