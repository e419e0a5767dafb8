/*
 * Checks which chunks ReadFrame picks, how it answers chunk sizes that cannot be right, and which
 * entries UpdatePalette changes. The frames come from FrameBytes and are damaged afterwards where
 * a test needs it.
 */
#include "codecs/flic/flic_frame.h"

#include <gtest/gtest.h>

#include "codecs/flic/flic_frame_testing.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;

TEST(FlicFrame, TakesTheFirstImageAndTheFirstPalette) {
  const Bytes data = FrameBytes(
      {{18, {1, 2}}, {kPalette64, {1}}, {kLiteral, {2, 2}}, {kPalette256, {3}}, {kWordDelta, {4}}});
  Frame frame;
  ASSERT_EQ(ReadFrame(data, frame), kSuccess);
  EXPECT_EQ(frame.size, data.size());
  EXPECT_EQ(frame.image, kLiteral);
  // The literal's own 2 bytes, then two chunks of 6 + 1 bytes each. The palette, in contrast, ends
  // with its chunk and has 1 byte.
  EXPECT_EQ(frame.pixels.size(), 2u + 7 + 7) << "an image may reach to the frame's end";
  EXPECT_EQ(frame.palette, kPalette64);
  EXPECT_EQ(frame.colours.size(), 1u);
}

TEST(FlicFrame, WithoutAnImageIsGoodUnlessItsChunksLeaveIt) {
  const Bytes empty = FrameBytes({}), other = FrameBytes({{18, {1, 2}}});
  Frame frame;
  EXPECT_EQ(ReadFrame(empty, frame), kSuccess);
  EXPECT_EQ(ReadFrame(other, frame), kSuccess);
  EXPECT_EQ(frame.image, kNone);
  EXPECT_EQ(ReadFrame(std::span(empty).first(15), frame), kEndOfData);

  // The chunk starts at byte 16 and has 8 bytes, so 9 is the smallest size that leaves the frame.
  // The two huge sizes would wrap in a careless 32-bit sum. A size of 0 just ends the search.
  for (const u32 size : {0u, 9u, 0x80000000u, 0xFFFFFFFFu}) {
    Bytes damaged = other;
    StoreLittle(&damaged[16], size);
    EXPECT_EQ(ReadFrame(damaged, frame), size == 0 ? kSuccess : kEndOfData) << size;
  }
}

TEST(FlicPalette, ChangesTheColoursThatAFrameNames) {
  // ASSERT_EQ needs a function that returns void, and on failure it leaves this lambda, not the
  // test.
  const auto update = [](ChunkType type, const Bytes& packets, Palette& palette) {
    const Bytes data = FrameBytes({{type, packets}});
    Frame frame;
    ASSERT_EQ(ReadFrame(data, frame), kSuccess);
    UpdatePalette(frame, palette);
  };
  const auto levels = [](const Palette& palette, int index) {
    const pixels::Colour& c = palette[static_cast<std::size_t>(index)];
    return std::array<int, 4>{c.alpha, c.red, c.green, c.blue};
  };
  using Levels = std::array<int, 4>;

  Palette palette{};
  // Two packets: skip 1 and name one colour, which is entry 1; then skip 2 from entry 2 and name
  // entry 4. Entry 3 is passed over and keeps its zero alpha.
  update(kPalette64, {2, 0, 1, 1, 63, 32, 0, 2, 1, 1, 2, 3}, palette);
  EXPECT_EQ(levels(palette, 1), (Levels{255, 255, 130, 0}));
  EXPECT_EQ(levels(palette, 4), (Levels{255, 4, 8, 12}));
  EXPECT_EQ(levels(palette, 3), Levels{});

  const auto grays = [](u8 skip, u8 count, int colours, u8 level) {
    Bytes packets(4 + colours * 3, level);
    StoreLittle<u16>(&packets[0], 1);
    packets[2] = skip;
    packets[3] = count;
    return packets;
  };
  // Ten colours from entry 250 on: six fit, the other four fall behind entry 255 and are dropped.
  update(kPalette256, grays(250, 10, 10, 7), palette);
  EXPECT_EQ(levels(palette, 249), Levels{});
  EXPECT_EQ(levels(palette, 255), (Levels{255, 7, 7, 7}));

  update(kPalette256, grays(0, 0, 200, 9), palette);
  EXPECT_EQ(levels(palette, 199), (Levels{255, 9, 9, 9})) << "count 0 is 256";
  EXPECT_EQ(levels(palette, 200), Levels{}) << "the palette's data ends before it";
}

}  // namespace
}  // namespace flic
