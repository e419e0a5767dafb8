#pragma once

#include <algorithm>

#include "codecs/macroblocks/dct.h"

// Levels as H.261 and H.263 both have them.
namespace macroblocks {

constexpr int kFinestQuantiser = 1, kCoarsestQuantiser = 31;
constexpr int kLargestLevel = 127;

// The quantiser that a spatial quality of 0 to 1024 asks for: 31 at 0, 8 at 512, 1 at the top.
int QuantiserOfQuality(u32 quality);

// The one to try next when a picture has come out too large for its buffer.
constexpr int CoarserByHalf(int quantiser) {
  return std::min(quantiser * 3 / 2 + 1, kCoarsestQuantiser);
}

// A level L that is not 0 stands for 2 quantiser x |L| + this, with the sign of L.
constexpr int LevelOffset(int quantiser) { return (quantiser - 1) | 1; }

struct QuantisedBlock {
  std::array<i8, 64> levels;  // in zigzag order; the first is 0 in an intra block
  u64 nonZero;                // bit k tells whether level k is not 0
  Block coefficients;         // what a decoder makes of them, with an intra block's mean

  // INTRA DC: the mean of 1 to 254 in 8 bits, where 255 stands for 128.
  u32 IntraMeanCode() const { return coefficients[0] == 8 * 128 ? 255 : coefficients[0] / 8; }
};

// Turns the block's coefficients into levels, cut to kLargestLevel.
void Quantise(QuantisedBlock& block, int quantiser, bool intra);

// The finest quantiser at which no level of these coefficients is cut; never above kAlwaysFitting.
constexpr int kAlwaysFitting = 8;
int FinestFittingQuantiser(const Block& coefficients, bool intra);

// The vector form of Quantise for a block that is not intra.
void QuantiseAvx2(QuantisedBlock& block, int quantiser);

}  // namespace macroblocks
