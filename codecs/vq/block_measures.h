#pragma once

#include "codecs/vq/format.h"
#include "codecs/vq/planes.h"

// The two numbers by which a block's kind is decided.
namespace vq {

// One for each block, row by row; 0 to kLargestMeasure.
using Measures = std::vector<i16>;
constexpr int kLargestMeasure = INT16_MAX;

// Squared differences. Luma counts three times in a block's corners and twice along its edges,
// where a skipped block would show a seam.
Measures MeasureChanges(const Planes& now, const Planes& before, Coding coding);

// What a smooth entry would lose of the block's worst quarter.
Measures MeasureSmoothErrors(const Planes& planes);

}  // namespace vq
