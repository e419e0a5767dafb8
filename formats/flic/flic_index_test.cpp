/*
 * Checks the index on files built by hand: the place, size and time of each frame, what makes a
 * key frame, which damage is refused, and how little is read. Most cases start from three frames,
 * one empty, one delta and one complete, and change a single field.
 */
#include <gtest/gtest.h>

#include "formats/flic/flic_file_testing.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;
using Frames = std::vector<IndexedFrame>;

const Bytes kEmpty = FrameBytes({}), kDelta = FrameBytes({SmallDelta(1)}),
            kKey = FrameBytes({AllColours(), PlainImage(1)});  // of 16, 30 and 808 bytes

// Overwrites four bytes at any place, mostly a chunk's size.
Bytes WithSize(Bytes bytes, std::size_t at, u32 size) {
  StoreLittle(&bytes[at], size);
  return bytes;
}

TEST(FlicIndex, FindsFramesAndTheirTimes) {
  // A chunk of 8 bytes and type 0xF100, which puts the frames at 136.
  const Bytes prefix{8, 0, 0, 0, 0, 0xF1, 0, 0};
  // Expected are offset, size, duration and key. In the first case two empty frames of 16 bytes
  // put the key frame at 128 + 32 = 160, and it takes their time: 3 x 40 = 120. Without a speed a
  // tenth of a second counts, 100 in an FLC and 7 in an FLI.
  const struct {
    const char* name;
    Bytes file;
    Frames frames;
  } cases[] = {
      {"empty frames go to a neighbour",
       TestFile().With({kEmpty, kEmpty, kKey, kDelta, kEmpty}),
       {{160, 808, 120, true}, {968, 30, 80, false}}},
      {"only empty ones", TestFile().With({kEmpty}), {}},
      {"no frames", TestFile{.firstFrame = 0}.With({}), {}},
      {"FLC without a speed", TestFile{.speed = 0}.With({kDelta}), {{128, 30, 100, false}}},
      {"as long as a track can be",
       TestFile{.speed = INT32_MAX}.With({kDelta}),
       {{128, 30, INT32_MAX, false}}},
      {"FLC that names its first frame",
       TestFile{.firstFrame = 131, .prefix = Bytes(3)}.With({kDelta}),
       {{131, 30, 40, false}}},
      {"FLC that does not",
       TestFile{.firstFrame = 127, .prefix = prefix}.With({kDelta}),
       {{136, 30, 40, false}}},
      {"FLI, whose speed has 16 bits",
       TestFile{0xAF11, 0x12340005, 4000, prefix}.With({kDelta}),
       {{136, 30, 5, false}}},
      {"FLI without a speed", TestFile{0xAF11, 0}.With({kDelta}), {{128, 30, 7, false}}},
      {"cut off", TestFile().With({WithSize(kKey, 0, 0xFFFFFFF0)}), {{128, 808, 40, true}}},
  };
  for (const auto& test : cases) {
    Index index;
    EXPECT_EQ(IndexOfBytes(test.file, index), kSuccess) << test.name;
    EXPECT_EQ(index.frames, test.frames) << test.name;
  }
}

TEST(FlicIndex, AKeyFrameNamesEveryPixelAndEveryColour) {
  TestChunk cutColours = AllColours(), shiftedColours = AllColours();
  // Without its last byte the chunk does not name the last colour in full.
  cutColours.content.pop_back();
  // The packet now skips one entry, so colour 0 is not named.
  shiftedColours.content[2] = 1;
  // The first image decides: a delta behind a whole image does no harm, but a whole image behind a
  // delta does not help. The damaged sizes belong to the palette chunk at 16 and the image chunk
  // at 16 + 778 = 794, where 15 is one byte more than the frame has left.
  const std::pair<Bytes, bool> cases[] = {
      {FrameBytes({{kBlack, {}}, {18, Bytes(5)}, AllColours()}), true},
      {FrameBytes({AllColours(), {kByteRun, {}}, SmallDelta(1)}), true},
      {FrameBytes({AllColours(), {kByteDelta, {}}, PlainImage(1)}), false},
      {FrameBytes({AllColours()}), false},
      {FrameBytes({PlainImage(1)}), false},
      {FrameBytes({cutColours, PlainImage(1)}), false},
      {FrameBytes({shiftedColours, PlainImage(1)}), false},
      {WithSize(kKey, 16, 0), false},
      {WithSize(kKey, 16, 0xFFFFFFF0), false},
      {WithSize(kKey, 794, 15), false},
  };
  for (const auto& test : cases) {
    Index index;
    // The delta behind the frame supplies further bytes, so only the frame's own end can stop a
    // sub-chunk that is too long.
    ASSERT_EQ(IndexOfBytes(TestFile().With({test.first, kDelta}), index), kSuccess);
    EXPECT_EQ(index.frames.at(0).isKey, test.second) << "case " << &test - cases;
  }
}

TEST(FlicIndex, RefusesDamagedFiles) {
  // A size of -30 would lead from the second frame back to the first if offsets had 32 bits. The
  // value at 4 writes the type 0xF1FB and one sub-chunk, and 16 zero bytes before an FLI's frames
  // are a chunk of size 0.
  const std::pair<Bytes, Status> cases[] = {
      {Bytes(127), kEndOfData},
      {TestFile{.magic = 0xAF13}.With({kDelta}), kBadParameter},
      {TestFile{.speed = 0x40000000}.With({kDelta, kDelta}), kBadParameter},
      {TestFile().With({kDelta, WithSize(kDelta, 4, 0x1F1FB)}), kBadParameter},
      {TestFile().With({WithSize(kDelta, 0, 15), kDelta}), kBadParameter},
      {TestFile().With({kDelta, WithSize(kDelta, 0, -30), kDelta}), kEndOfData},
      {TestFile{.firstFrame = 0xFFFFFFF8}.With({kDelta}), kEndOfData},
      {TestFile{.magic = 0xAF11, .prefix = Bytes(16)}.With({kDelta}), kEndOfData},
      {TestFile{.magic = 0xAF11}.With({Bytes(16, 1)}), kEndOfData},
  };
  for (const auto& test : cases) {
    Index index;
    EXPECT_EQ(IndexOfBytes(test.first, index), test.second) << "case " << &test - cases;
  }
}

TEST(FlicIndex, ReadsNoPixels) {
  Index index;
  u64 read = 0;
  const Bytes frame = FrameBytes({{kLiteral, Bytes(5000)}, AllColours()});
  ASSERT_EQ(IndexOfBytes(TestFile().With({frame, frame}), index, &read), kSuccess);
  // Of each frame 16 bytes of header, 6 of the image chunk and 778 of the palette chunk are read,
  // 800 in all.
  EXPECT_EQ(read, 128 + 2 * (frame.size() - 5000));
}

}  // namespace
}  // namespace flic
