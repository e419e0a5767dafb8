/*
 * Takes a macroblock through an encoder's loop: the constructor transforms its differences from
 * the prediction, Quantise turns them into levels and restored coefficients, and Rebuild
 * transforms those back and adds the prediction. The same block storage serves all the steps, so
 * their order is fixed. An intra macroblock goes the same way with a prediction of zeros.
 */
#include "codecs/macroblocks/residual.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

namespace macroblocks {
namespace {

constexpr u8 kZeros[kBlockSize] = {};
// With a stride of 0, the eight zeros serve as each row of a block.
constexpr MacroblockSamples kNoPrediction = [] {
  MacroblockSamples blocks;
  blocks.fill({kZeros, 0});
  return blocks;
}();

// Access through these pointers needs blocks aligned to 16 bytes.
__m128i* RowsOf(Block& block) { return reinterpret_cast<__m128i*>(block.data()); }

void Subtract(ConstSamples source, ConstSamples prediction, Block& differences) {
  for (int y = 0; y < kBlockSize; ++y)
    RowsOf(differences)[y] = _mm_sub_epi16(WideRow(source, y), WideRow(prediction, y));
}

void AddClipped(ConstSamples prediction, Block& differences, Samples destination) {
  for (int y = 0; y < kBlockSize; ++y) {
    const __m128i sums = _mm_add_epi16(WideRow(prediction, y), RowsOf(differences)[y]);
    // Packing saturates to 0 to 255, which does the clipping.
    _mm_storel_epi64(reinterpret_cast<__m128i*>(destination.Row(y)), _mm_packus_epi16(sums, sums));
  }
}

void CopyBlock(ConstSamples from, Samples to) {
  for (int y = 0; y < kBlockSize; ++y) std::memcpy(to.Row(y), from.Row(y), kBlockSize);
}

}  // namespace

Residual::Residual(const MacroblockSamples& source,
                   const std::optional<MacroblockSamples>& prediction)
    : prediction_(prediction.value_or(kNoPrediction)), intra_(!prediction) {
  for (int b = 0; b < kBlocksInMacroblock; ++b)
    Subtract(source[b], prediction_[b], blocks_[b].coefficients);
  for (QuantisedBlock& block : blocks_) ForwardDct(block.coefficients);
}

int Residual::Quantise(int wanted, int coarsest) {
  int quantiser = wanted;
  // From kAlwaysFitting on no level can be too large, so the search is skipped.
  if (wanted < kAlwaysFitting)
    for (const QuantisedBlock& block : blocks_)
      quantiser = std::max(quantiser, FinestFittingQuantiser(block.coefficients, intra_));
  // Comes after the raise, so the limit wins even where levels are then cut.
  quantiser = std::min(quantiser, coarsest);
  for (QuantisedBlock& block : blocks_) macroblocks::Quantise(block, quantiser, intra_);
  return quantiser;
}

u32 Residual::Pattern() const {
  u32 pattern = 0;
  for (const QuantisedBlock& block : blocks_) pattern = pattern << 1 | (block.nonZero != 0);
  return pattern;
}

void Residual::Rebuild(const BlocksOf<u8>& destination, OrderRule orderOf) {
  for (int b = 0; b < kBlocksInMacroblock; ++b) {
    Block& values = blocks_[b].coefficients;
    const u64 nonZero = blocks_[b].nonZero;
    // An intra block goes on even without levels, since its mean does not show in nonZero.
    if (nonZero == 0 && !intra_) {
      CopyBlock(prediction_[b], destination[b]);
      continue;
    }
    // At most bit 0 is set, so the first coefficient alone decides and the block is flat.
    if (nonZero <= 1)
      values.fill(static_cast<i16>(InverseDctOfFlat(values[0])));
    else
      InverseDct(values, orderOf ? orderOf(nonZero) : PassOrder::kRowsFirst);
    AddClipped(prediction_[b], values, destination[b]);
  }
}

}  // namespace macroblocks
