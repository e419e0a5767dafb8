#pragma once

#include <array>

#include "codecs/macroblocks/plane.h"

// The integer transform of 4 x 4 with the factors 13, 17 and 7. The forward direction is not
// scaled; the inverse takes levels times kLevelScales and rounds 20 bits away.
namespace svq3 {

using Coefficients = std::array<i32, 16>;  // row by row

Coefficients Transform(const Coefficients& values);
Coefficients InverseTransform(const Coefficients& coefficients);

// The same in vectors, for samples. Sums are held to 0 to 255.
Coefficients TransformDifference(macroblocks::ConstSamples source,
                                 macroblocks::ConstSamples prediction);
void AddInverseTransform(const Coefficients& coefficients, macroblocks::Samples prediction);

// The second stage, for the first coefficients of a macroblock's 16 luma blocks.
Coefficients TransformLumaDc(Coefficients firsts);
Coefficients InverseTransformLumaDc(const Coefficients& coefficients);

// The same for four chroma blocks, in the first four places. It is its own inverse.
Coefficients TransformChromaDc(const Coefficients& firsts);

}  // namespace svq3
