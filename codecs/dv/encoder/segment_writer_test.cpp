/*
 * Sends random segments through the encoder's steps and back through the decoder's reader. Noise
 * is transformed, analysed, quantised and written to bytes, and what ReadSegment gets from those
 * must match values worked out straight from the quantised amplitudes. The steps depend on this
 * order, because they rework one SegmentCoding in place and the writer needs the final choice of
 * quantisers.
 */
#include "codecs/dv/encoder/segment_writer.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/dv/decoder/inverse_weights.h"
#include "codecs/dv/decoder/segment_reader.h"
#include "codecs/dv/encoder/forward_dct.h"

namespace dv {
namespace {

// The samples are centred on 0: range 255 gives -128 to 127, range 3 gives -2 to 1.
SegmentCoding AnalysedNoise(std::mt19937& random, int range) {
  SegmentCoding segment{};
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (BlockCoding& block : macroblock.blocks)
      for (i16& sample : block.values)
        sample = static_cast<i16>(static_cast<int>(random() % (range + 1)) - (range + 1) / 2);
  TransformSegment(segment, PictureTransform::kAdaptive);
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (BlockCoding& block : macroblock.blocks) AnalyseBlock(block, 63);
  return segment;
}

// What the decoder makes of an amplitude.
int Scaled(const BlockCoding& block, int pattern, int position, int amplitude) {
  const int weight = kInverseWeights[static_cast<int>(block.dctMode)]
                                    [kScan[static_cast<int>(block.dctMode)][position]];
  const int value = IsNegativeAt(block, position) ? -amplitude : amplitude;
  // The sign goes in before the shifts, which round down, so in the last step 3 becomes 2 but -3
  // becomes -1.
  return ((value * weight >> (8 - kQuantShifts[pattern][AreaOf(position)])) + 1) >> 1;
}

// Noise fills segments to the last bit and sends codes all over them.
TEST(DvSegmentWriter, TheDecoderReadsEveryCoefficientBack) {
  std::mt19937 random(5);
  int full = 0;
  for (const int range : {0, 3, 10, 30, 100, 255})
    for (int round = 0; round < 100; ++round) {
      SegmentCoding segment = AnalysedNoise(random, range);
      if (round % 2 == 0) ChooseLosslessQuant(segment);
      // The writer drops bits that find no room, so a segment whose first choice leaves bitsLeft
      // negative has to be searched again.
      if (round % 2 == 1 || segment.bitsLeft < 0) SearchQuant(segment, 1);
      QuantisedSegment quantised;
      QuantiseSegment(segment, quantised);
      full += segment.bitsLeft < 10;

      std::array<u8, kSegmentBytes> bytes{};
      WriteSegment(segment, quantised, bytes);
      DecodedSegment decoded;
      ReadSegment(bytes, PictureSize::kFull, decoded);

      for (int m = 0; m < kSegmentBlocks; ++m)
        for (int b = 0; b < kBlocks; ++b) {
          const BlockCoding& block = segment.macroblocks[m].blocks[b];
          const DecodedBlock& read = decoded.macroblocks[m][b];
          ASSERT_EQ(read.mode, block.dctMode);
          std::array<i16, 64> expected{};
          expected[0] = read.values[0];
          // DC is coded in steps of two, and a block without AC codes is first rounded to a
          // multiple of 4: 6 becomes 8, off by 2.
          ASSERT_LE(std::abs(block.dc - read.values[0] / 16), 2);
          // Positions without a code stay 0, so a stray coefficient fails the comparison too.
          ForEachCoded(quantised[m][b], [&](int, int position) {
            expected[kScan[static_cast<int>(block.dctMode)][position]] =
                static_cast<i16>(Scaled(block, PatternOf(segment.macroblocks[m], block), position,
                                        quantised[m][b].amplitudes[position]));
          });
          ASSERT_TRUE(std::ranges::equal(read.values, expected)) << "range " << range;
        }
    }
  // At least 100 of the 600 segments must end with fewer than 10 bits free, so that tight packing
  // is really tried.
  EXPECT_GE(full, 100);
}

}  // namespace
}  // namespace dv
