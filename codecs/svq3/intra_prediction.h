#pragma once

#include "codecs/svq3/macroblock.h"

// Predictions from the samples above a block and to its left. `shown` is the block's corner in a
// plane with a border.
namespace svq3 {

constexpr u8 kMiddleSample = 128;

struct Neighbours {
  bool above, left;
};

// Rows of 4 samples without gaps, the first sample of each in the lowest byte.
using PredictedBlock = std::array<u32, 4>;

// Those of modes that lack a neighbour mean nothing.
std::array<PredictedBlock, kBlockModes> PredictBlock(ConstSamples shown, Neighbours has);

void PredictWholeLuma(WholeMode mode, ConstSamples shown, Samples prediction);

// Writes 8 x 8 into the plane itself.
void PredictChroma(Samples shown, Neighbours has);

// The rounded mean of as many samples in a row and in a column, as far as they are to be used.
int MeanOfEdges(const u8* row, ConstSamples column, int count, Neighbours use);

}  // namespace svq3
