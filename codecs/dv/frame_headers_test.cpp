/*
 * Compares the bytes of written frame headers with literal values, for both line systems and both
 * halves of a frame. The first test starts from a frame full of 0x5A, which shows that the video
 * blocks are not touched.
 */
#include "codecs/dv/frame_headers.h"

#include <gtest/gtest.h>

#include <vector>

namespace dv {
namespace {

std::vector<u8> Bytes(std::span<const u8> frame, int sequence, std::size_t at, std::size_t count) {
  const auto bytes = frame.subspan(sequence * kSequenceBytes + at, count);
  return {bytes.begin(), bytes.end()};
}

TEST(DvFrameHeaders, SayWhichSystemAndPictureTheFrameHolds) {
  constexpr u8 untouched = 0x5A;
  std::vector<u8> frame(FrameBytes(System::k625x50), untouched);
  WriteFrameHeaders(frame, {System::k625x50, Sampling::k411}, {.progressive = true, .wide = true},
                    11);
  using List = std::vector<u8>;
  // 0x1F is section 0, the fixed bit 0x10 and 15; 0x37 is sequence 3 above the fixed 7.
  EXPECT_EQ(Bytes(frame, 3, 0, 9), List({0x1F, 0x37, 0, 0xBF, 0xF9, 0x79, 0x79, 0x79, 0xFF}));
  EXPECT_EQ(Bytes(frame, 0, VauxBlock(2), 3), List({0x5B, 0x07, 2}));
  // In an even sequence the source pack follows 3 identification bytes and nine packs of 5: 3 + 45
  // = 48.
  EXPECT_EQ(Bytes(frame, 0, VauxBlock(2) + 48, 10),
            List({0x60, 0xFF, 0xFF, 0x20, 0xFF, 0x61, 0x33, 0xCA, 0xEC, 0xFF}));
  EXPECT_EQ(Bytes(frame, 11, VauxBlock(0), 8), List({0x5B, 0xB7, 0, 0x60, 0xFF, 0xFF, 0x20, 0xFF}));
  EXPECT_EQ(Bytes(frame, 1, AudioBlock(8), 4), List({0x7B, 0x17, 8, 0xFF}));
  EXPECT_EQ(Bytes(frame, 11, VideoBlock(134), 1), List({untouched}));

  frame.assign(FrameBytes(System::k525x60), untouched);
  WriteFrameHeaders(frame, {System::k525x60, Sampling::k411}, {}, 0);
  EXPECT_EQ(Bytes(frame, 9, 0, 5), List({0x1F, 0x97, 0, 0x3F, 0xF8}));
  EXPECT_EQ(Bytes(frame, 2, VauxSourcePack(2), 10),
            List({0x60, 0xFF, 0xFF, 0x00, 0xFF, 0x61, 0x33, 0xC8, 0xFC, 0xFF}));
}

TEST(DvFrameHeaders, SubcodeTellsTheHalvesOfTheFrameApart) {
  std::vector<u8> frame(FrameBytes(System::k525x60));
  WriteFrameHeaders(frame, {System::k525x60, Sampling::k411}, {}, 0);
  const auto sync = [&](int sequence, int id) {
    // Id 11 is sync block 5 of subcode block 1, at 3 + 5 * 8 = 43.
    return Bytes(frame, sequence, SubcodeBlock(id / 6) + 3 + id % 6 * 8, 5);
  };
  using List = std::vector<u8>;
  // Of ten sequences, 0 to 4 form the first half, so 4 and 5 lie on either side of the border.
  EXPECT_EQ(sync(4, 11), List({0x80, 11, 0xFF, 0x13, 0x40}));
  EXPECT_EQ(sync(4, 4), List({0xF0, 4, 0xFF, 0x14, 0x00}));
  EXPECT_EQ(sync(5, 6), List({0x00, 6, 0xFF, 0x13, 0x40}));
  EXPECT_EQ(sync(5, 5), List({0x70, 5, 0xFF, 0xFF, 0xFF}));
}

}  // namespace
}  // namespace dv
