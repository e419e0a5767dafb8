#pragma once

#include "codecs/dv/segment.h"

// What a block's AC coefficients become at a quantisation pattern, and how many bits that takes.
namespace dv {

// Prepares a transformed block: sets its DC aside, drops the coefficients after a scan position and
// holds the others to what can be coded.
void AnalyseBlock(Block& block, int lastPosition);

// An AC coefficient of an analysed block; for a negative one its magnitude less 1.
constexpr int MagnitudeAt(const Block& block, int position) { return block.values[position] >> 1; }
constexpr bool IsNegativeAt(const Block& block, int position) { return block.values[position] & 1; }

// From here on the finer classes could need more than the 8 bits of an amplitude.
constexpr bool NeedsClass3(const Block& block) { return block.largest >= 480; }

constexpr int PatternOf(const Macroblock& macroblock, const Block& block) {
  return kQuantPattern[block.classNumber][macroblock.qno];
}

// The bits of the block's AC codes at a pattern, signs included.
int CountBits(Block& block, int pattern);

// For each area, the low five bits of the amplitudes at the finest step, all together.
std::array<u8, kAreas> AmplitudeBits(const Block& block);

struct QuantisedBlock {
  u64 coded;  // bit p is set when the coefficient at scan position p is not 0
  alignas(16) std::array<u8, 64> amplitudes;
};

QuantisedBlock Quantise(const Block& block, int pattern);

}  // namespace dv
