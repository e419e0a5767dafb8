#pragma once

#include "codecs/macroblocks/residual.h"

namespace h261 {

// A macroblock's prediction after the loop filter of H.261: each block is smoothed by 1 2 1 in both
// directions, but not across its edges, and rounded once.
class FilteredPrediction {
 public:
  explicit FilteredPrediction(const macroblocks::MacroblockSamples& unfiltered);

  macroblocks::MacroblockSamples Blocks() const;

 private:
  alignas(16) u8 samples_[macroblocks::kBlocksInMacroblock][64];
};

}  // namespace h261
