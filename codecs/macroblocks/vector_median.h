#pragma once

#include <algorithm>

#include "codecs/macroblocks/plane.h"

namespace macroblocks {

// Of each component alone: how most formats predict a vector from three neighbours.
constexpr MotionVector Median(MotionVector a, MotionVector b, MotionVector c) {
  const auto median = [&](int MotionVector::*part) {
    return std::max(std::min(a.*part, b.*part), std::min(std::max(a.*part, b.*part), c.*part));
  };
  return {median(&MotionVector::x), median(&MotionVector::y)};
}

}  // namespace macroblocks
