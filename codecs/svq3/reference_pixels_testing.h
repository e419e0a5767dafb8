#pragma once

#include "codecs/svq3/reference_tables_testing.h"

// What the reference decoder does to samples. Predictions are written into the plane, and
// differences added to them there.
namespace reference::svq3 {

using Coefficients = std::array<i64, 16>;

Coefficients InverseTransformed(const Coefficients& coefficients);
void AddDifference(const Coefficients& coefficients, Plane& plane, Vector at);

void Fill(Plane& plane, Vector at, Vector size, int value);
// The mean of the four samples above and the four to the left, as far as they are to be used.
int MeanAround(const Plane& plane, Vector above, bool useAbove, Vector left, bool useLeft);

void PredictBlock(Mode mode, Plane& luma, Vector at);  // all modes but kMean
void PredictMacroblock(int mode, Plane& luma, Vector at);
void PredictChroma(Plane& chroma, Vector at);

// The vector is in sixths of a luma sample.
void PredictByMotion(const Planes& from, Vector vector, Planes& to, Vector at, Vector size);

void FilterEdges(Plane& plane, int quantiser);

}  // namespace reference::svq3
