#pragma once

#include "codecs/h263/plan.h"

// A quantiser for each macroblock. A picture can change its quantiser by 2 at a time only, so the
// maps slope toward the values that they need.
namespace h263 {

constexpr int kLargestQuantiserStep = 2;

using QuantiserMap = MacroblockMap<u8>;

// The picture's quantiser that a spatial quality asks for. Other pictures are predicted from an
// intra one, so that gets about half.
int BaseQuantiser(u32 spatialQuality, bool intra);

// Around a picture's quantiser: finer for intra macroblocks and for the most active sixth, but not
// so fine that levels would have to be cut.
QuantiserMap ShapedQuantisers(const PicturePlan& plan, int quantiser);

// Only the finest ones at which levels are likely to fit; 0 outside the source.
QuantiserMap FinestSafeQuantisers(const PicturePlan& plan);

}  // namespace h263
