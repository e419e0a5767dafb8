#pragma once

#include <iterator>
#include <numeric>

#include "support/types.h"

namespace exporting {

// The share of an export that each pass is thought to take, when the codec cannot tell.
constexpr f64 kPassWeights[] = {0.1,  0.1,   0.1,    0.1,     0.2,      0.2,      0.1,
                                0.05, 0.025, 0.0125, 0.00625, 0.003125, 0.0015625};
constexpr u8 kMostPasses = std::size(kPassWeights);

// How much of what remains a pass takes that is not the final one; passes count from 1.
constexpr f64 ShareOfPass(i32 pass) {
  const f64 done = std::accumulate(kPassWeights, kPassWeights + pass - 1, 0.0);
  return kPassWeights[pass - 1] / (1 - done);
}

}  // namespace exporting
