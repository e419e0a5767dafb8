/*
 * Picks a motion vector for one macroblock, either by trying rings of shrinking size or by reusing
 * vectors the plan already has next to it. Both ways run through UnlessStill, which measures the
 * vector 0 first and searches only if that is not good enough. The matcher carries the best match
 * so far from step to step.
 */
#include "codecs/h263/fast_search.h"

namespace h263 {
namespace {

constexpr int kStillBonus = 24;  // the vector 0 costs fewest bits
constexpr int kGoodError = 256;  // ends a search
constexpr int kFirstStep = 16;   // in half samples

// A moved block's first column or row; half a sample counts as a whole one.
int MovedStart(int macroblock, int component) {
  // Rounds up: 1 gives 1, -1 gives 0 and -3 gives -1.
  return macroblock * kMacroblockSize + ((component + 1) >> 1);
}

// The edge that a step leads toward; the far one must be kept a sample away.
bool StepStaysInside(int macroblock, int component, int direction, int size) {
  if (direction < 0) return 2 * macroblock * kMacroblockSize + component >= 0;
  return direction == 0 || MovedStart(macroblock, component) + kMacroblockSize < size;
}

bool LiesInside(int macroblock, int component, int size) {
  return StepStaysInside(macroblock, component, -1, size) &&
         StepStaysInside(macroblock, component, 1, size);
}

}  // namespace

template <class Search>
Match FastSearch::UnlessStill(Place place, Search search) const {
  // The matcher starts with the match of vector 0. Lowering its error by 24 means that with 300
  // another vector must get below 276; a tie still returns the vector 0, with its full error.
  QuarterMatcher matcher(source_, reference_, place, {});
  const Match still = matcher.best;
  matcher.best.error -= kStillBonus;
  if (matcher.best.error >= kGoodError) search(matcher);
  return matcher.best.error == still.error - kStillBonus ? still : matcher.best;
}

Match FastSearch::Find(Place place) const {
  const auto inSource = [&](MotionVector vector, MotionVector direction) {
    return StepStaysInside(place.column, vector.x, direction.x, plan_.source.width) &&
           StepStaysInside(place.row, vector.y, direction.y, plan_.source.height);
  };
  return UnlessStill(place, [&](QuarterMatcher& matcher) {
    for (int step = kFirstStep; step > 1 && matcher.best.error >= kGoodError; step /= 2)
      matcher.TryRing(step, inSource);
    // Runs even if the loop ended early, so the result is refined to half a sample.
    matcher.TryRing(1, inSource);
  });
}

Match FastSearch::Borrow(Place place) const {
  return UnlessStill(place, [&](QuarterMatcher& matcher) {
    const auto tryThatOf = [&](int right, int down) {
      const MotionVector vector = plan_[{place.column + right, place.row + down}].vector;
      // A vector that keeps the neighbour inside can lead this macroblock out.
      if (vector != MotionVector{} && LiesInside(place.column, vector.x, plan_.format.width) &&
          LiesInside(place.row, vector.y, plan_.format.height))
        matcher.Try(vector);
    };
    // Both neighbours must exist: with 96 lines, rows 1 to 4 qualify.
    if (place.row > 0 && place.row < plan_.source.height / kMacroblockSize - 1)
      for (const int down : {-1, 1}) tryThatOf(0, down);
    if (place.column > 0 && place.column < plan_.source.width / kMacroblockSize - 1)
      for (const int right : {-1, 1}) tryThatOf(right, 0);
  });
}

}  // namespace h263
