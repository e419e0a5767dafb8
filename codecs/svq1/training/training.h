#pragma once

#include "codecs/svq1/training/plain_coder.h"

namespace svq1::training {

// Training sees the scenes below this number.
constexpr int kTrainingScenes = 48;

// Where training starts: cosine patterns of both signs, the lowest frequencies first, smaller from
// stage to stage.
Codebooks CosineCodebooks();

Codebooks TrainedCodebooks();

}  // namespace svq1::training
