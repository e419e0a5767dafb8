#pragma once

#include <bit>

#include "codecs/dv/encoder/segment_coding.h"

// What a block's AC coefficients become at a quantisation pattern, and how many bits that takes.
namespace dv {

// Prepares a transformed block: sets its DC aside and drops the coefficients behind a scan
// position.
void AnalyseBlock(BlockCoding& block, int lastPosition);

// An AC coefficient of an analysed block; for a negative one its magnitude less 1.
constexpr int MagnitudeAt(const BlockCoding& block, int position) {
  return block.values[position] >> 1;
}
constexpr bool IsNegativeAt(const BlockCoding& block, int position) {
  return block.values[position] & 1;
}

// From here on the finer classes could need more than the 8 bits of an amplitude.
constexpr bool NeedsClass3(const BlockCoding& block) { return block.largest >= 480; }

constexpr int PatternOf(const MacroblockCoding& macroblock, const BlockCoding& block) {
  return kQuantPattern[block.classNumber][macroblock.qno];
}

// The bits of the block's AC codes at a pattern, signs included.
int CountBits(BlockCoding& block, int pattern);

// For each area, the low five bits of the amplitudes at the finest step, all together.
std::array<u8, kAreas> AmplitudeBits(const BlockCoding& block);

struct QuantisedBlock {
  u64 coded;  // bit p is set when the coefficient at scan position p is not 0
  alignas(16) std::array<u8, 64> amplitudes;
};

QuantisedBlock Quantise(const BlockCoding& block, int pattern);

// Calls visit(run of zeros before it, scan position) for each coefficient that is not 0.
template <class Visit>
void ForEachCoded(const QuantisedBlock& block, Visit visit) {
  int previous = 0;
  for (u64 left = block.coded; left != 0; left &= left - 1) {
    const int position = std::countr_zero(left);
    visit(position - previous - 1, position);
    previous = position;
  }
}

}  // namespace dv
