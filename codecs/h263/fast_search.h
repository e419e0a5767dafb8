#pragma once

#include "codecs/h263/match.h"
#include "codecs/h263/plan.h"

namespace h263 {

// Finds vectors that stay inside the picture. Only a quarter of the samples count in an error, and
// only the macroblocks on one colour of a checkerboard are searched.
class FastSearch {
 public:
  FastSearch(const ConstPlane& source, const ReferencePicture& reference, const PicturePlan& plan)
      : source_(source), reference_(reference), plan_(plan) {}

  // In steps of 8, 4, 2, 1 and a half.
  Match Find(Place place) const;
  // The best of the vectors that the plan has for the four neighbours.
  Match Borrow(Place place) const;

 private:
  using QuarterMatcher = Matcher<macroblocks::Pattern::kQuarter>;

  template <class Search>
  Match UnlessStill(Place place, Search search) const;

  ConstPlane source_;
  const ReferencePicture& reference_;
  const PicturePlan& plan_;
};

}  // namespace h263
