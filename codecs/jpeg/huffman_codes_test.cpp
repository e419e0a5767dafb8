/*
 * Checks a few codes of a standard table, shifted for their amplitudes, and that overfull tables
 * give null.
 */
#include "codecs/jpeg/huffman_codes.h"

#include <gtest/gtest.h>

namespace jpeg {
namespace {

TEST(HuffmanCodes, LeaveRoomForTheAmplitude) {
  const auto codes = BuildHuffmanCodes(kLuminanceAcHuffman);
  ASSERT_TRUE(codes);
  // Table K.5: run 0, size 3 is 100; run 1, size 1 is 1100; the end of a block is 1010.
  EXPECT_EQ(codes->symbols[0x03].bits, 0b100'000u);
  EXPECT_EQ(codes->symbols[0x03].length, 3 + 3);
  EXPECT_EQ(codes->symbols[0x11].bits, 0b1100'0u);
  EXPECT_EQ(codes->symbols[0x00].bits, 0b1010u);
  EXPECT_EQ(codes->symbols[0x0B].length, 0) << "no such symbol";
}

TEST(HuffmanCodes, RefuseTablesWithoutRoomForTheirCodes) {
  // The codes are 0, 10 and 110, which leaves 111 free.
  EXPECT_TRUE(BuildHuffmanCodes({{1, 1, 1}, {1, 2, 3}}));
  EXPECT_FALSE(BuildHuffmanCodes({{1, 1, 2}, {1, 2, 3, 4}})) << "the code of ones alone";
  EXPECT_FALSE(BuildHuffmanCodes({{3}, {1, 2, 3}}));
  HuffmanTable full;
  // 16 lengths of 255 codes make 4080, so the total alone is refused before any code is given out.
  full.counts.fill(255);
  EXPECT_FALSE(BuildHuffmanCodes(full)) << "more codes than symbols";
}

}  // namespace
}  // namespace jpeg
