#pragma once

#include "codecs/svq3/block_map.h"
#include "codecs/svq3/level_choice.h"

namespace svq3 {

// In blocks of 4 x 4 or as a whole, whichever is predicted better.
void CodeIntraMacroblock(const Site& site, Quantiser quantiser, BlockMap& map, Macroblock& coded);

// Depends on no other macroblock, so that it heals what a lost packet has left.
void CodeRefreshMacroblock(const Site& site, Quantiser quantiser, BlockMap& map, Macroblock& coded);

// A guess in the unit of the motion search, in which a bit costs `bitWeight`.
int EstimateIntraCost(const Site& site, int bitWeight);

}  // namespace svq3
