#pragma once

#include <concepts>
#include <limits>

#include "support/types.h"

// The value held to the range of the narrower type.
template <std::integral To>
constexpr To Saturate(i64 value) {
  if (value < static_cast<i64>(std::numeric_limits<To>::min()))
    return std::numeric_limits<To>::min();
  if (value > 0 && static_cast<u64>(value) > std::numeric_limits<To>::max())
    return std::numeric_limits<To>::max();
  return static_cast<To>(value);
}

// a x b / divisor, truncated toward zero, with a product as wide as it needs to be. Results outside
// 64 bits are held to their range; a divisor of 0 counts as the smallest positive one.
i64 MultiplyDivide(i64 a, i64 b, i64 divisor);
