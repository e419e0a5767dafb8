/*
 * Checks the frame sizes that headers name and store, and that a block row is measured to its
 * exact end.
 */
#include "codecs/rpza/rpza_bitstream.h"

#include <gtest/gtest.h>

#include <vector>

namespace rpza {
namespace {

using Bytes = std::vector<u8>;

TEST(RpzaHeader, NamesTheFramesSizeWhereItFits) {
  struct Case {
    std::array<u8, 4> header;
    u32 size;
  };
  for (const Case& c :
       {Case{{0xE1, 0, 1, 0x2C}, 300}, Case{{0xE0, 1, 2, 3}, 0x010203},
        Case{{0xF0, 1, 0x82, 3}, 0x8203}, Case{{0xE1, 0, 0, 0}, 0}, Case{{0x80, 0, 1, 0}, 0}})
    EXPECT_EQ(FrameSize(c.header), c.size);

  std::array<u8, 4> header;
  StoreFrameHeader(header, 0xFFFFFF);
  EXPECT_EQ(header, (std::array<u8, 4>{0xE1, 0xFF, 0xFF, 0xFF}));
  // This is 0x010E0004; its low 24 bits alone would name a size of 917508.
  StoreFrameHeader(header, 17694724);
  EXPECT_EQ(FrameSize(header), 0u) << "a wrapped size would cut the frame";
}

TEST(RpzaBlockRow, IsMeasuredToItsEndAndNotPastTheData) {
  struct Case {
    Bytes row;
    int blocks;
  };
  const Bytes sixteen = [] {
    Bytes block(32, 0xFF);
    // Both leading words have bit 15 clear, which makes this one block of sixteen colours.
    block[0] = block[2] = 0x7F;
    return block;
  }();
  for (const Case& c : {
           Case{{0x81}, 2},
           Case{{0xA0, 0x12, 0x34, 0x80}, 2},
           Case{{0xA0, 0x12, 0x34, 0xC1, 0, 1, 0x80, 2, 1, 1, 1, 1, 2, 2, 2, 2}, 2},
           Case{{0x7C, 0, 0x80, 0x1F, 1, 2, 3, 4}, 1},
           Case{sixteen, 1},
           Case{{0xE5, 0, 0, 0, 0xFF, 0, 0x80}, 1},
       }) {
    Bytes data = c.row;
    // The extra skip element must stay uncounted.
    data.push_back(0x80);
    EXPECT_EQ(MeasureBlockRow(data, c.blocks), c.row.size());
    // Cut at each shorter length, down to no data, the row must give no size.
    for (std::size_t size = 0; size < c.row.size(); ++size)
      EXPECT_EQ(MeasureBlockRow(Bytes(c.row.begin(), c.row.begin() + size), c.blocks), std::nullopt)
          << size << " of " << c.row.size();
  }
}

}  // namespace
}  // namespace rpza
