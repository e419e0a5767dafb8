/*
 * Writes one small frame in two bands, with and without a flusher, through buffers of growing
 * size, and checks the frame and the status. The File stands in for the host and keeps what it is
 * handed.
 */
#include "codecs/frame_output.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using Bytes = std::vector<u8>;

struct File {
  Bytes bytes;
  std::size_t position = 0;

  static Status Flush(void* data, i32 count, void* refCon) {
    File& file = *static_cast<File*>(refCon);
    // Null moves the position: it goes back to 0 here and forward by count below.
    if (!data) file.position = 0;
    file.bytes.resize(std::max(file.bytes.size(), file.position + count));
    if (data) std::copy_n(static_cast<u8*>(data), count, file.bytes.begin() + file.position);
    file.position += count;
    return kSuccess;
  }
};

// Two bands, each with an output of its own.
Status WriteFrame(std::span<u8> buffer, DataFlusher flusher) {
  FrameOutput first(buffer, flusher);
  // The two zeros keep room for the header, which is rewritten when the total is 5 + 2 = 7.
  first.Bytes(Bytes{0, 0, 3, 4, 5});
  first.Flush();
  if (const Status status = first.Result()) return status;

  FrameOutput second(buffer, flusher, first.Total());
  ByteWriter piece = second.Room();
  piece.Big<u16>(0x0607);
  second.Take(piece);
  second.RewriteHeader(Bytes{1, static_cast<u8>(second.Total())});
  second.Big<u8>(8);
  second.Flush();
  return second.Result();
}

TEST(FrameOutput, GivesTheSameFrameThroughAnyBufferThatHoldsItsPieces) {
  const Bytes frame{1, 7, 3, 4, 5, 6, 7, 8};
  for (std::size_t size = 0; size <= frame.size(); ++size) {
    SCOPED_TRACE(size);
    Bytes buffer(size);
    EXPECT_EQ(WriteFrame(buffer, {}), size == frame.size() ? kSuccess : kBufferTooSmall);
    EXPECT_EQ(buffer == frame, size == frame.size());

    File file;
    // Two bytes are enough with a flusher, because the piece and the header each have to fit
    // whole. Without one the buffer must hold all 8.
    EXPECT_EQ(WriteFrame(buffer, {File::Flush, &file}), size >= 2 ? kSuccess : kBufferTooSmall);
    EXPECT_EQ(file.bytes == frame, size >= 2);
  }
}

TEST(FrameOutput, WritesNothingWhenEarlierBandsDoNotFitTheBuffer) {
  Bytes buffer(4);
  // Five earlier bytes cannot lie in a buffer of 4, so the output has failed before the first
  // write.
  FrameOutput output(buffer, {}, 5);
  output.Big<u8>(1);
  output.RewriteHeader(Bytes{2});
  EXPECT_EQ(output.Result(), kBufferTooSmall);
  EXPECT_EQ(buffer, Bytes(4));
}

}  // namespace
