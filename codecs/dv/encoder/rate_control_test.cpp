/*
 * Runs the quantisation choices on made-up segments and checks what QuantiseSegment makes of them.
 * SegmentOf builds the analysed blocks, a chooser settles QNOs and classes, and ExpectBitsAddUp
 * counts the codes afresh to verify bitsLeft, which rate control keeps up to date by differences
 * alone. The tests cover rounding, flat segments, lossless choices, segments that are far too
 * large and the step back from a QNO that does not fit.
 */
#include "codecs/dv/encoder/rate_control.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/dv/encoder/run_codes.h"

namespace dv {
namespace {

// States 8 to 11 are left out, as the search never has luma in class 3 while chroma is in class 2.
constexpr int kSearchStates[] = {0, 1, 2, 3, 4, 5, 6, 7, 12, 13, 14, 15};

// An analysed segment whose blocks have coefficients up to the given scan position.
SegmentCoding SegmentOf(int lastPosition, auto coefficient) {
  SegmentCoding segment{};
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (BlockCoding& block : macroblock.blocks) {
      for (int position = 1; position <= lastPosition; ++position)
        block.values[position] = static_cast<i16>(coefficient(position));
      // Position 63 keeps all coefficients, the limit was already applied above.
      AnalyseBlock(block, 63);
    }
  return segment;
}

template <class Visit>
void ForEachBlock(const SegmentCoding& segment, const QuantisedSegment& quantised, Visit visit) {
  for (int m = 0; m < kSegmentBlocks; ++m)
    for (int b = 0; b < kBlocks; ++b)
      visit(segment.macroblocks[m], segment.macroblocks[m].blocks[b], quantised[m][b]);
}

void ExpectBitsAddUp(const SegmentCoding& segment, const QuantisedSegment& quantised) {
  int left = kSegmentRoom;
  ForEachBlock(segment, quantised, [&](auto&, const BlockCoding&, const QuantisedBlock& block) {
    ForEachCoded(
        block, [&](int run, int position) { left -= CodeLength(run, block.amplitudes[position]); });
  });
  EXPECT_EQ(segment.bitsLeft, left);
  EXPECT_GE(left, 0);
}

// Halves go up on the number line, not away from zero: 5 becomes 3, but -5 is held as magnitude 4
// and becomes (4 + 1) >> 1 = 2.
TEST(DvRateControl, QuantisesByRoundingHalvesUp) {
  struct Case {
    int coefficient, pattern, amplitude;
  };
  // Pattern 0 divides by 2, pattern 4 by 4; what is above 990 is coded as 990.
  for (const Case& c :
       {Case{1, 0, 1}, Case{-1, 0, 0}, Case{-2, 0, 1}, Case{5, 0, 3}, Case{-5, 0, 2}, Case{1, 4, 0},
        Case{2, 4, 1}, Case{-2, 4, 0}, Case{-3, 4, 1}, Case{1000, 4, 248}, Case{-1020, 4, 248}}) {
    const SegmentCoding segment = SegmentOf(1, [&](int) { return c.coefficient; });
    const QuantisedBlock quantised = Quantise(segment.macroblocks[0].blocks[0], c.pattern);
    EXPECT_EQ(quantised.amplitudes[1], c.amplitude) << c.coefficient;
    EXPECT_EQ(quantised.coded, c.amplitude == 0 ? 0u : 2u) << c.coefficient;
  }
}

TEST(DvRateControl, TakesTheFinestQuantisationForFlatSegments) {
  SegmentCoding segment = SegmentOf(0, [](int) { return 0; });
  for (const int state : kSearchStates) {
    // The segment can be used again without a new analysis, because each search starts by giving
    // back all its bits.
    EXPECT_EQ(SearchQuant(segment, static_cast<RateState>(state)), 3);
    EXPECT_EQ(segment.macroblocks[4].qno, 12);
    EXPECT_EQ(segment.macroblocks[4].blocks[0].classNumber, 2);
  }
  ChooseLosslessQuant(segment);
  EXPECT_EQ(segment.macroblocks[4].qno, 0);
  EXPECT_EQ(segment.macroblocks[4].blocks[0].classNumber, 3);
}

TEST(DvRateControl, LosslessChoiceKeepsEveryBit) {
  std::mt19937 random(2);
  int fitting = 0;
  QuantisedSegment quantised;
  for (int round = 0; round < 2000; ++round) {
    const int lastPosition = static_cast<int>(random() % 64), step = 1 << random() % 6;
    // Multiples of a power of two leave low bits clear, so that coarser patterns can be lossless
    // too. Every fifth round reaches up to 900, enough for class 3 yet below the limit of 990. The
    // others stay within 12 x 32 = 384 and never need that class.
    const int range = round % 5 == 0 ? 900 / step : 1 + static_cast<int>(random() % 12);
    SegmentCoding segment = SegmentOf(lastPosition, [&](int) {
      const int amplitude = static_cast<int>(random() % (2 * range + 1)) - range;
      return random() % 6 == 0 ? amplitude * step : 0;
    });
    ChooseLosslessQuant(segment);
    // The choice stops at the macroblock that exceeds the room, so there is no complete result to
    // check.
    if (segment.bitsLeft < 0) continue;
    ++fitting;
    QuantiseSegment(segment, quantised);
    ExpectBitsAddUp(segment, quantised);
    ForEachBlock(segment, quantised,
                 [&](const MacroblockCoding& macroblock, const BlockCoding& block,
                     const QuantisedBlock& coded) {
                   const u8* shifts = kQuantShifts[PatternOf(macroblock, block)];
                   for (int position = 1; position < 64; ++position) {
                     const int finest = (MagnitudeAt(block, position) + 1) >> 1;
                     const int decoded = coded.amplitudes[position] << shifts[AreaOf(position)];
                     // Class 3 loses the lowest bit even at its finest: an amplitude of 5 comes
                     // back as 4 or 6.
                     ASSERT_LE(std::abs(finest - decoded), NeedsClass3(block) ? 1 : 0);
                   }
                 });
  }
  // Keeps the test from passing with nearly all rounds skipped.
  EXPECT_GT(fitting, 500);
}

TEST(DvRateControl, MakesEverySegmentFit) {
  std::mt19937 random(3);
  QuantisedSegment quantised;
  for (const int range : {1, 8, 60, 200, 1020})
    for (const int state : kSearchStates) {
      SegmentCoding segment =
          SegmentOf(63, [&](int) { return static_cast<int>(random() % (2 * range + 1)) - range; });
      SearchQuant(segment, static_cast<RateState>(state));
      // Has to be read before QuantiseSegment, which drops coefficients until bitsLeft is no
      // longer negative.
      const bool dropped = segment.bitsLeft < 0;
      QuantiseSegment(segment, quantised);
      ExpectBitsAddUp(segment, quantised);
      // Only the highest frequencies go, and no more of them than must.
      if (dropped) {
        // Dropping ends with the first code that makes enough room, so less than the length of
        // that code is left over.
        EXPECT_LT(segment.bitsLeft, 30);
        EXPECT_GT(range, 8);
      }
    }
}

// Large coefficients take class 3 in any case. These fit at the coarsest QNO, but not always at the
// next, from which the search then has to step back.
TEST(DvRateControl, FindsWhatFitsAmongLargeCoefficients) {
  constexpr RateState kCoarsest = 12;
  std::mt19937 random(4);
  for (int round = 0; round < 300; ++round) {
    SegmentCoding segment = SegmentOf(20, [&](int) { return random() % 6 == 0 ? 700 : 0; });
    SearchQuant(segment, kCoarsest);
    // Checked without QuantiseSegment, whose dropping would hide a search that ended in a choice
    // too large.
    ASSERT_GE(segment.bitsLeft, 0);
  }
}

}  // namespace
}  // namespace dv
