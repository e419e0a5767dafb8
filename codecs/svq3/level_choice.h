#pragma once

#include "codecs/svq3/code_numbers.h"
#include "codecs/svq3/quantiser_tables.h"
#include "codecs/svq3/transform.h"

// Each function gives a block its levels, appends their code numbers and the end code, and leaves
// in the block what a decoder makes of them. It answers whether any level is not 0.
namespace svq3 {

struct Quantiser {
  int number = 0;
  bool inKeyPicture = false;  // rounds up sooner

  Quantiser OfChroma() const { return {kChromaQuantisers[number], inKeyPicture}; }
};

// These weigh bits against error for the first three levels that lie near the middle of two.
bool QuantiseIntraBlock(Coefficients& block, Quantiser quantiser, CodeList& codes);
// Adds to `worth` how much the levels are likely to show.
bool QuantiseInterBlock(Coefficients& block, Quantiser quantiser, CodeList& codes, int& worth);

// These only round.
bool QuantiseLumaDc(Coefficients& block, Quantiser quantiser, CodeList& codes);
bool QuantiseChromaDc(Coefficients& block, Quantiser quantiser, CodeList& codes);
// The first coefficient becomes 0.
bool QuantiseAc(Coefficients& block, Quantiser quantiser, CodeList& codes);

}  // namespace svq3
