#pragma once

#include "codecs/svq3/partition_search.h"
#include "codecs/svq3/settings.h"

namespace svq3 {

// Finds the shape, grid and vectors that predict a macroblock best, and enters them in the map.
// Answers false when intra coding is cheaper; the macroblock's entries in the map then mean
// nothing.
bool ChooseMotion(const SearchContext& context, SearchMode mode, int intraCost, Motion& motion);

}  // namespace svq3
