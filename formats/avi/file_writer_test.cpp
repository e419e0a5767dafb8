/*
 * Checks the writer through the bytes it hands to its callback: two tests read a file without
 * chunks back through the walker, and the third only tracks how far the writes reach, since its
 * file comes close to 4 GiB.
 */
#include "formats/avi/file_writer.h"

#include <gtest/gtest.h>

#include "formats/avi/riff_walk_testing.h"

namespace avi {
namespace {

riff_walk::Avi WalkEmptyFile(Streams streams) {
  std::vector<u8> bytes;
  FileWriter file(
      [&](i64 offset, std::span<const u8> data) {
        // Finish writes the index before the headers in front of it, so a write at a lower offset
        // must not shrink the buffer.
        bytes.resize(std::max<std::size_t>(bytes.size(), offset + data.size()));
        std::ranges::copy(data, bytes.begin() + offset);
        return kSuccess;
      },
      streams);
  EXPECT_EQ(file.Finish(), kSuccess);
  return riff_walk::Walk(bytes);
}

TEST(AviFile, NamesCodecsAsOtherProgramsDo) {
  for (const auto& [codec, depth, handler, compression, height, bits] : {
           std::tuple<FourCC, i16, const char*, std::string, u32, u32>{'rpza', 16, "rpza", "azpr",
                                                                       24, 16},
           {'WRLE', 4, "RLE ", {"\1\0\0\0", 4}, 24, 4},
           {'dvcp', 0, "dvsd", "dvsd", 576, 24},
           {'IV50', 34, "IV50", "IV50", 24, 2},
       }) {
    const VideoStream video{codec, 32, 24, depth};
    const riff_walk::Stream stream = WalkEmptyFile({&video, nullptr}).streams.at(0);
    EXPECT_EQ(stream.handler, handler);
    EXPECT_EQ(std::string(&stream.format[16], &stream.format[20]), compression);
    EXPECT_EQ(stream.FormatField(8, 4), height);
    EXPECT_EQ(stream.FormatField(14, 2), bits);
    // A palette has 1 << bits entries of 4 bytes: 2 bits give 40 + 16 bytes, 24 bits give 40
    // alone.
    EXPECT_EQ(stream.format.size(), 40 + (bits <= 8 ? 4u << bits : 0));
  }
}

TEST(AviFile, CountsTheMillisecondsOfLongSound) {
  const SoundStream sound{
      .format = std::vector<u8>(18), .sampleRate = 48000, .blockBytes = 4, .frames = 48000 * 7200};
  // The 345,600,000 frames times 1000 exceed 32 bits before the division by 48000.
  EXPECT_EQ(WalkEmptyFile({nullptr, &sound}).totalFrames, 7'200'000u);
}

TEST(AviFile, EndsBeforeItsSizesWouldWrap) {
  const VideoStream video{'jpeg', 32, 24, 24};
  const std::vector<u8> frame(1 << 20);
  i64 end = 0;
  FileWriter file(
      [&](i64 offset, std::span<const u8> data) {
        end = std::max<i64>(end, offset + std::ssize(data));
        return kSuccess;
      },
      {&video, nullptr});
  // Halving the size after each refusal fills the file ever tighter. At the end not even a chunk
  // of one byte fits, which takes 8 + 1 + 16 bytes with its index entry, so fewer than 32 stay
  // free.
  for (std::size_t size = frame.size(); size > 0; size /= 2) {
    Status status = kSuccess;
    for (int i = 0; i < 5000 && status == kSuccess; ++i)
      status = file.AddChunk(kCompressedFrameChunk, 0, std::span(frame).first(size));
    ASSERT_EQ(status, kFileTooLarge);
  }
  ASSERT_EQ(file.Finish(), kSuccess);
  EXPECT_LE(end, i64{UINT32_MAX});
  EXPECT_GT(end, i64{UINT32_MAX} - 32);
}

}  // namespace
}  // namespace avi
