#include "codecs/dv/encoder/rate_control.h"

#include <algorithm>
#include <bit>
#include <ranges>

#include "codecs/dv/encoder/run_codes.h"

namespace dv {
namespace {

void Empty(SegmentCoding& segment) {
  segment.bitsLeft = kSegmentRoom;
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (BlockCoding& block : macroblock.blocks) block.bits = 0;
}

// Quantises a block anew and settles its bits. A block that needs class 3 gets that instead.
void SetClass(SegmentCoding& segment, const MacroblockCoding& macroblock, BlockCoding& block,
              int classNumber) {
  block.classNumber = static_cast<u8>(NeedsClass3(block) ? 3 : classNumber);
  const int bits = CountBits(block, PatternOf(macroblock, block));
  segment.bitsLeft += block.bits - bits;
  block.bits = static_cast<i16>(bits);
}

void SetMacroblock(SegmentCoding& segment, MacroblockCoding& macroblock, int qno, int classNumber) {
  macroblock.qno = static_cast<u8>(qno);
  for (BlockCoding& block : macroblock.blocks) SetClass(segment, macroblock, block, classNumber);
}

// What it takes to lose no bits, for blocks that may have any class or only class 3.
struct LosslessChoice {
  // By area and the bits that are set in any of its amplitudes: the coarsest pattern that keeps
  // them all.
  u8 pattern[kAreas][32];
  // The QNOs at which a class has exactly that pattern: a 1 in the hexadecimal digit of each.
  u64 qnos[kQuantPatterns];
};

constexpr LosslessChoice BuildLosslessChoice(bool needsClass3) {
  LosslessChoice choice{};
  for (int classNumber = needsClass3 ? 3 : 0; classNumber < 4; ++classNumber)
    for (int qno = 0; qno < 16; ++qno)
      choice.qnos[kQuantPattern[classNumber][qno]] |= u64{1} << 4 * qno;

  for (int area = 0; area < kAreas; ++area)
    for (int bits = 0; bits < 32; ++bits)
      for (int pattern = 0; pattern < kQuantPatterns; ++pattern) {
        // Patterns 4 and 5 would drive the whole macroblock to the highest QNOs. Class 3 has
        // nothing finer: there the lowest bit is lost in any case.
        if (!needsClass3 && (pattern == 4 || pattern == 5)) continue;
        const int lost = (1 << kQuantShifts[pattern][area]) - (needsClass3 ? 2 : 1);
        if ((bits & lost) == 0) choice.pattern[area][bits] = static_cast<u8>(pattern);
      }
  return choice;
}

constexpr LosslessChoice kLosslessChoice[2] = {BuildLosslessChoice(false),
                                               BuildLosslessChoice(true)};

constexpr RateState kCoarsest = 12;
constexpr RateState kFinest = 3;

constexpr int QnoOf(RateState state) { return 4 * (state & 3); }
constexpr int LumaClassOf(RateState state) { return state & 8 ? 3 : 2; }
constexpr int ChromaClassOf(RateState state) { return state & 4 ? 3 : 2; }

// Where the search goes on when luma alone does not fit: by state, and by whether that showed only
// in the last macroblock. No state has bit 3 without bit 2.
constexpr RateState kAfterOverflow[16][2] = {
    {12, 12}, {4, 13}, {5, 14}, {6, 15}, {12, 12}, {12, 4},  {13, 5}, {14, 6},
    {},       {},      {},      {},      {12, 12}, {12, 12}, {4, 13}, {5, 14}};

// Quantises the luma blocks, at a coarser state where they do not fit. Answers the state.
RateState PlaceLuma(SegmentCoding& segment, RateState state) {
  Empty(segment);
  for (MacroblockCoding& macroblock : segment.macroblocks) {
    macroblock.qno = static_cast<u8>(QnoOf(state));
    for (int i = 0; i < kLumaBlocks; ++i) {
      SetClass(segment, macroblock, macroblock.blocks[i], LumaClassOf(state));
      if (segment.bitsLeft < 0 && state != kCoarsest) {
        const bool inLast = &macroblock == &segment.macroblocks.back();
        return PlaceLuma(segment, kAfterOverflow[state][inLast]);
      }
    }
  }
  return state;
}

// Puts the blocks from first to last of all macroblocks into class 2, while they fit.
bool RefineBlocks(SegmentCoding& segment, int first, int last) {
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (int i = first; i <= last; ++i) {
      SetClass(segment, macroblock, macroblock.blocks[i], 2);
      if (segment.bitsLeft < 0) {
        SetClass(segment, macroblock, macroblock.blocks[i], 3);
        return false;
      }
    }
  return true;
}

// Uses up the room that is left.
RateState Refine(SegmentCoding& segment, RateState state) {
  for (;;) {
    if (state & 8) {
      state ^= 8;
      if (!RefineBlocks(segment, 0, kLumaBlocks - 1)) return state;
    }
    if (state & 4) {
      state ^= 4;
      if (!RefineBlocks(segment, kCrBlock, kCbBlock)) return state;
    }
    if (state == kFinest) return state;
    state += 13;  // the next QNO, with class 3 for all
    for (MacroblockCoding& macroblock : segment.macroblocks) {
      SetMacroblock(segment, macroblock, QnoOf(state), 3);
      if (segment.bitsLeft < 0) {
        --state;
        SetMacroblock(segment, macroblock, QnoOf(state), 2);
        return state;
      }
    }
  }
}

// Makes room, a block or macroblock at a time, the last ones first. A macroblock's first luma block
// keeps its class.
RateState Coarsen(SegmentCoding& segment, RateState state) {
  const auto coarsenBlocks = [&](std::initializer_list<int> numbers) {
    for (MacroblockCoding& macroblock : segment.macroblocks | std::views::reverse)
      for (const int i : numbers) {
        SetClass(segment, macroblock, macroblock.blocks[i], 3);
        if (segment.bitsLeft >= 0) return true;
      }
    return false;
  };
  while (state != kCoarsest) {
    if (state > kCoarsest) {
      state -= 13;  // the QNO below, with class 2 for all
      for (MacroblockCoding& macroblock : segment.macroblocks | std::views::reverse) {
        SetMacroblock(segment, macroblock, QnoOf(state), 2);
        if (segment.bitsLeft >= 0) return state;
      }
    }
    if (state < 4) {
      state |= 4;
      if (coarsenBlocks({kCbBlock, kCrBlock})) break;
    }
    state |= 12;
    if (coarsenBlocks({3, 2, 1})) break;
  }
  return state;
}

void DropCoefficients(SegmentCoding& segment, QuantisedSegment& quantised) {
  for (int position = 63; position > 0; --position)
    for (int m = 0; m < kSegmentBlocks; ++m)
      for (int b = 0; b < kBlocks; ++b) {
        QuantisedBlock& block = quantised[m][b];
        const u64 bit = u64{1} << position;
        if ((block.coded & bit) == 0) continue;
        block.coded ^= bit;  // the block's last one, all behind it are gone
        const int previous = 63 - std::countl_zero(block.coded | 1);
        const int freed = CodeLength(position - previous - 1, block.amplitudes[position]);
        segment.macroblocks[m].blocks[b].bits -= static_cast<i16>(freed);
        segment.bitsLeft += freed;
        if (segment.bitsLeft >= 0) return;
      }
}

}  // namespace

void ChooseLosslessQuant(SegmentCoding& segment) {
  Empty(segment);
  for (MacroblockCoding& macroblock : segment.macroblocks) {
    std::array<int, kBlocks> patterns;
    int qno = 0;
    u64 suited = 0;  // how many blocks each QNO suits exactly, in its digit
    for (int i = 0; i < kBlocks; ++i) {
      const BlockCoding& block = macroblock.blocks[i];
      const LosslessChoice& choice = kLosslessChoice[NeedsClass3(block)];
      const std::array<u8, kAreas> bits = AmplitudeBits(block);
      patterns[i] = kQuantPatterns - 1;
      for (int area = 0; area < kAreas; ++area)
        patterns[i] = std::min<int>(patterns[i], choice.pattern[area][bits[area]]);
      const u64 qnos = choice.qnos[patterns[i]];
      qno = std::max(qno, std::countr_zero(qnos) / 4);
      suited += qnos;
    }

    // A higher QNO loses nothing either, but costs bits wherever a block's pattern gets finer than
    // it has to be: take the one that suits most blocks.
    const auto suitedAt = [&](int at) { return suited >> 4 * at & 15; };
    if (qno != 0)
      for (int higher = qno + 1; higher < 16; ++higher)
        if (suitedAt(higher) > suitedAt(qno)) qno = higher;

    macroblock.qno = static_cast<u8>(qno);
    for (int i = 0; i < kBlocks; ++i) {
      int classNumber = 3;
      while (classNumber > 0 && kQuantPattern[classNumber][qno] > patterns[i]) --classNumber;
      SetClass(segment, macroblock, macroblock.blocks[i], classNumber);
    }
    if (segment.bitsLeft < 0) return;
  }
}

RateState SearchQuant(SegmentCoding& segment, RateState state) {
  state = PlaceLuma(segment, state);
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (const int i : {kCrBlock, kCbBlock})
      SetClass(segment, macroblock, macroblock.blocks[i], ChromaClassOf(state));
  return segment.bitsLeft >= 0 ? Refine(segment, state) : Coarsen(segment, state);
}

void ChooseFixedQuant(SegmentCoding& segment) {
  constexpr int kFinestQno = 15;
  const auto isLarge = [](const BlockCoding& block) {
    return std::ranges::all_of(std::array{2, 4, 6, 8, 10},
                               [&](int position) { return MagnitudeAt(block, position) >= 32; });
  };
  Empty(segment);
  for (MacroblockCoding& macroblock : segment.macroblocks) {
    macroblock.qno = kFinestQno;
    for (BlockCoding& block : macroblock.blocks)
      SetClass(segment, macroblock, block, isLarge(block) ? 3 : 0);
  }
}

void QuantiseSegment(SegmentCoding& segment, QuantisedSegment& quantised) {
  for (int m = 0; m < kSegmentBlocks; ++m) {
    const MacroblockCoding& macroblock = segment.macroblocks[m];
    for (int b = 0; b < kBlocks; ++b)
      quantised[m][b] = Quantise(macroblock.blocks[b], PatternOf(macroblock, macroblock.blocks[b]));
  }
  if (segment.bitsLeft < 0) DropCoefficients(segment, quantised);
}

}  // namespace dv
