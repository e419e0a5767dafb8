#pragma once

#include <xmmintrin.h>

#include <span>

#include "support/types.h"

namespace audio::qdm2 {

// The number of values is a multiple of 4. std::sqrt may set errno, and so is never vectorized.
inline void TakeSquareRoots(std::span<f32> values) {
  for (std::size_t i = 0; i < values.size(); i += 4)
    _mm_storeu_ps(&values[i], _mm_sqrt_ps(_mm_loadu_ps(&values[i])));
}

}  // namespace audio::qdm2
