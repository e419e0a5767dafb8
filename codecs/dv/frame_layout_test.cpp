/*
 * Checks the tables and offset functions of the frame layout mainly by counting. Macroblocks,
 * blocks and audio places are run through in full, and each sample, block or place has to turn up
 * exactly once, which shows gaps and overlaps alike. Counting cannot tell a right order from a
 * wrong one, so some places are also compared with fixed values.
 */
#include "codecs/dv/frame_layout.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace dv {
namespace {

constexpr Variant kVariants[] = {{System::k525x60, Sampling::k411},
                                 {System::k625x50, Sampling::k420},
                                 {System::k625x50, Sampling::k411}};

TEST(DvFrameLayout, MacroblocksCoverEverySampleOfThePictureOnce) {
  for (const Variant variant : kVariants) {
    std::vector<int> seen(kPictureWidth * PictureHeight(variant.system));
    for (int sequence = 0; sequence < SequenceCount(variant.system); ++sequence)
      for (int block = 0; block < kVideoBlocks; ++block) {
        const MacroblockPlace place = PlaceOfMacroblock(variant, sequence, block);
        // Both shapes hold 256 samples. 10 x 135 of them make 720 x 480 and 12 x 135 make 720 x
        // 576, so one overlap means a gap elsewhere.
        const bool wide = variant.sampling == Sampling::k411 && !place.folded;
        const int width = wide ? 32 : 16, height = wide ? 8 : 16;
        for (int y = place.y; y < place.y + height; ++y)
          for (int x = place.x; x < place.x + width; ++x) ++seen.at(y * kPictureWidth + x);
      }
    EXPECT_TRUE(std::ranges::all_of(seen, [](int count) { return count == 1; }));
  }
}

// The standard's own numbering: macroblock 0 of the first segment lies in the middle superblock
// column, two superblock rows below the sequence's own.
TEST(DvFrameLayout, MacroblocksStandWhereTheStandardPutsThem) {
  struct Case {
    Variant variant;
    int sequence, block, x, y;
    bool folded;
  };
  for (const Case& c : {
           // In the second case, block 1 has row shift 6, which gives 6 * 48 = 288, and superblock
           // column 1, which starts at 32 * 4 = 128. That column begins with half a column, so
           // macroblock 0 counts as 3 and lies 3 * 8 = 24 lines down.
           Case{kVariants[0], 0, 0, 288, 96, false},
           Case{kVariants[0], 0, 1, 128, 288 + 24, false},
           Case{kVariants[0], 9, 3, 0, 9 * 48, false},
           Case{kVariants[0], 0, 134, 704, 4 * 48 + 32, true},
           Case{kVariants[1], 11, 0, 288, 48, false},
           Case{kVariants[1], 0, 5 * 3 + 3, 16, 32, false},
           Case{kVariants[2], 0, 5 * 3 + 1, 160, 288 + 40, false},
       }) {
    const MacroblockPlace place = PlaceOfMacroblock(c.variant, c.sequence, c.block);
    EXPECT_EQ(place.x, c.x) << c.sequence << " " << c.block;
    EXPECT_EQ(place.y, c.y) << c.sequence << " " << c.block;
    EXPECT_EQ(place.folded, c.folded);
  }
}

TEST(DvFrameLayout, BlocksFillASequence) {
  std::vector<int> seen(kSequenceBytes / kBlockBytes);
  // 1 header, 2 subcode, 3 VAUX, 9 audio and 135 video blocks make up the 150 counters.
  const auto see = [&](std::size_t offset) { ++seen.at(offset / kBlockBytes); };
  see(kHeaderBlock);
  for (int i = 0; i < 2; ++i) see(SubcodeBlock(i));
  for (int i = 0; i < 3; ++i) see(VauxBlock(i));
  for (int i = 0; i < kAudioBlocks; ++i) see(AudioBlock(i));
  // A segment that kSegmentOrder names twice or leaves out fails here as well.
  for (const int segment : kSegmentOrder)
    for (int j = 0; j < kSegmentBlocks; ++j) see(VideoBlock(kSegmentBlocks * segment + j));
  EXPECT_TRUE(std::ranges::all_of(seen, [](int count) { return count == 1; }));
}

TEST(DvFrameLayout, SoundUsesEveryAudioBlockOfHalfAFrame) {
  for (const System system : {System::k525x60, System::k625x50}) {
    std::vector<u32> expected;
    for (int sequence = 0; sequence < SequenceCount(system) / 2; ++sequence)
      for (int block = 0; block < kAudioBlocks; ++block)
        expected.push_back(static_cast<u32>(sequence * kSequenceBytes + AudioBlock(block) + 8));
    std::vector<u32> places(AudioPlaces(system).begin(), AudioPlaces(system).end());
    // Has to be checked before the sort, which loses the order: sample 1 goes to sequence 2, audio
    // block 3.
    EXPECT_EQ(places[1], AudioBlock(3) + 8 + 2 * kSequenceBytes);
    std::ranges::sort(places);
    EXPECT_EQ(places, expected);
  }
}

}  // namespace
}  // namespace dv
