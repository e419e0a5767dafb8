#pragma once

#include <emmintrin.h>

#include <optional>

#include "codecs/macroblocks/picture.h"
#include "codecs/macroblocks/quantiser.h"

namespace macroblocks {

using MacroblockSamples = BlocksOf<const u8>;

// A row of a block as eight 16-bit numbers.
inline __m128i WideRow(ConstSamples block, int y) {
  return _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(block.Row(y))),
                           _mm_setzero_si128());
}

// What a macroblock differs by from its prediction: transformed and quantised for the bit stream,
// and then added to the prediction again as a decoder will do it.
class Residual {
 public:
  // An intra macroblock has no prediction. A prediction must stay as it is until Rebuild.
  explicit Residual(const MacroblockSamples& source,
                    const std::optional<MacroblockSamples>& prediction = {});

  // Called once. Raises the wanted quantiser as far as the levels of any block need, but not above
  // `coarsest`, and answers the one used.
  int Quantise(int wanted, int coarsest = kCoarsestQuantiser);

  bool Intra() const { return intra_; }
  const std::array<QuantisedBlock, kBlocksInMacroblock>& Blocks() const { return blocks_; }
  // Has bit 32 >> b for each block b with levels; the mean of an intra block is none.
  u32 Pattern() const;

  // Comes last: it uses up the coefficients. `orderOf` is asked with a block's nonZero.
  using OrderRule = PassOrder (*)(u64 nonZero);
  void Rebuild(const BlocksOf<u8>& destination, OrderRule orderOf = nullptr);

 private:
  std::array<QuantisedBlock, kBlocksInMacroblock> blocks_;
  MacroblockSamples prediction_;
  bool intra_;
};

}  // namespace macroblocks
