#include "codecs/dv/decoder/segment_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "codecs/dv/decoder/inverse_dct.h"
#include "codecs/dv/decoder/inverse_weights.h"
#include "codecs/dv/decoder/luma_map.h"
#include "support/bit_writer.h"

namespace dv {
namespace {

constexpr u8 kFinest = 15;  // QNO

struct SegmentBytes {
  std::array<u8, kSegmentBytes> bytes{};

  explicit SegmentBytes(u8 status) {
    for (int m = 0; m < kSegmentBlocks; ++m) {
      bytes[m * kBlockBytes + 3] = status | kFinest;
      for (int b = 0; b < kBlocks; ++b) SetArea(m, b, "000000000 0 00 0110");
    }
  }

  void SetArea(int macroblock, int block, std::string_view bits) {
    constexpr int offsets[] = {4, 18, 32, 46, 60, 70, 80};
    const std::size_t size = offsets[block + 1] - offsets[block];
    BitWriter writer(std::span<u8>(bytes).subspan(macroblock * kBlockBytes + offsets[block], size));
    for (const char bit : bits)
      if (bit != ' ') writer.Put(bit == '1', 1);
    writer.AlignToByte();
    ASSERT_TRUE(writer.Ok());
  }

  DecodedSegment Read() const {
    DecodedSegment segment;
    ReadSegment(bytes, PictureSize::kFull, segment);
    return segment;
  }
};

TEST(DvSegmentReader, ScalesWhatTheCodesSay) {
  SegmentBytes bytes(0);
  // DC -2, 8-8, class 3; (0, -5) as an escape; 7 zeros as an escape, then (0, 2); the end.
  bytes.SetArea(0, 0, "111111110 0 11  1111111 00000101 1  1111110 000110 010 0  0110");
  const DecodedBlock block = bytes.Read().macroblocks[0][0];
  EXPECT_EQ(block.values[0], -64);
  // At its finest class 3 divides by 2 in every area: shifts of 7 where full precision takes 8.
  EXPECT_EQ(block.values[1], (((-5 * 11585) >> 7) + 1) >> 1);
  EXPECT_EQ(block.values[kScan[0][9]], (((2 * 10703) >> 7) + 1) >> 1);
  EXPECT_EQ(block.next, 10);
}

std::string Repeat(int count, std::string_view bits) {
  std::string all;
  while (count-- > 0) all += bits;
  return all;
}

// A block that doesn't fit its area goes on behind the end of the next block with room: first in
// its own macroblock, then in the segment.
TEST(DvSegmentReader, SharesSpareBitsUnlessABlockWasReplaced) {
  const std::string flat = "000000000 0 00", end = "0110";
  // 19 times (0, 3) leave 5 bits of the area for the beginning of (0, 7).
  const std::string beginning = flat + Repeat(19, "1000 0") + "11001";
  const std::string rest =
      "0 0"
      "00 0" +
      end;  // and (0, 1) after it
  const std::string fullLuma = flat + Repeat(32, "00 0") + end;
  const std::string fullChroma = flat + Repeat(16, "010 0") + end;

  for (const u8 status : {0x00, 0x60, 0x10, 0x80}) {
    const int expected = status & 0x90 ? 20 : 22;
    SegmentBytes bytes(status);
    bytes.SetArea(2, 1, beginning);
    bytes.SetArea(2, 0, flat + end + rest);
    EXPECT_EQ(bytes.Read().macroblocks[2][1].next, expected) << int{status};

    for (const int luma : {0, 2, 3}) bytes.SetArea(2, luma, fullLuma);
    for (const int chroma : {4, 5}) bytes.SetArea(2, chroma, fullChroma);
    bytes.SetArea(0, 0, flat + end + rest);
    EXPECT_EQ(bytes.Read().macroblocks[2][1].next, expected) << int{status};
  }
}

// Valid codes, but coefficients that no picture gives: samples far out of range.
TEST(DvSegmentReader, ImpossibleAmplitudesStillGiveLevels) {
  SegmentBytes bytes(0);
  bytes.SetArea(0, 0, "011111111 0 00" + Repeat(5, "1111111 11111111 0") + "0110");
  DecodedBlock block = bytes.Read().macroblocks[0][0];
  InverseDct(block, PictureSize::kFull);
  const auto [least, most] = std::ranges::minmax(block.values);
  EXPECT_LT(least, -256);
  EXPECT_GT(most, 500);
  DecodedBlock levels = block;
  LumaMap(PixelFormat::k2vuy, 1).Apply(levels.values);
  for (int i = 0; i < 64; ++i)
    EXPECT_EQ(levels.values[i], std::clamp<i16>(block.values[i], 1, 254));
}

}  // namespace
}  // namespace dv
