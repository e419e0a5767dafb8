#pragma once

#include "codecs/vq/block_decisions.h"
#include "codecs/vq/vector.h"

// From a strip's planes and its plan to what the codebooks have to represent.
namespace vq {

// Afterwards every block of the planes is what it was when it was coded last, so that changes too
// small to be coded add up until they are.
void KeepSkippedBlocks(const StripPlan& plan, const Planes& before, Planes& planes);

// The four quarters of each detail block, row by row.
Vectors DetailVectors(const StripPlan& plan, const Planes& planes);

// Each smooth block at half its size.
Vectors SmoothVectors(const StripPlan& plan, const Planes& planes);

}  // namespace vq
