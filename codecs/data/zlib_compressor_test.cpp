/*
 * Checks that one zlib compressor can make stream after stream, whole or in steps, with nothing
 * left over from the one before. The fixture opens it once per test and compresses the same text
 * each time. Inflate uses zlib itself to turn the results back, so the comparison does not rest on
 * the code under test.
 */
#include "codecs/data/zlib_compressor.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using Bytes = std::vector<u8>;

Bytes Text() {
  Bytes text;
  // Squares written one after another, 0149162536 and so on; the last one may carry the text a few
  // digits past 100000.
  for (u32 i = 0; text.size() < 100000; ++i)
    for (const char digit : std::to_string(i * i)) text.push_back(digit);
  return text;
}

Bytes Inflate(const Bytes& stream, std::size_t size) {
  Bytes bytes(size);
  uLongf length = size;
  // A stream that is damaged or expands beyond the expected size gives no bytes, so the comparison
  // with the text fails.
  if (uncompress(bytes.data(), &length, stream.data(), stream.size()) != Z_OK) return {};
  bytes.resize(length);
  return bytes;
}

class ZlibCompressor : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(compressor_.Open(), kSuccess); }

  Bytes Whole() {
    Bytes stream(text_.size());
    u32 size = 0;
    EXPECT_EQ(compressor_.Compress(text_, stream, size), kSuccess);
    stream.resize(size);
    return stream;
  }

  // Feeds the text in pieces and takes the stream in others.
  Bytes InSteps() {
    Bytes stream;
    zlib::Compressor::Buffers buffers;
    for (bool done = false; !done;) {
      // 700 bytes out against 9000 in, so many steps end with input left over and only the output
      // is renewed.
      Bytes room(700);
      buffers.output = room.data();
      buffers.outputSize = static_cast<u32>(room.size());
      if (buffers.inputSize == 0) {
        buffers.input = text_.data() + buffers.inputTotal;
        buffers.inputSize =
            std::min<u32>(9000, static_cast<u32>(text_.size()) - buffers.inputTotal);
      }
      // True from the last piece on and for all steps after it, since what is read moves from one
      // term to the other.
      const bool finish = buffers.inputTotal + buffers.inputSize == text_.size();
      EXPECT_EQ(compressor_.CompressPartial(buffers, finish, done), kSuccess);
      // outputSize now counts the unused end of the room.
      stream.insert(stream.end(), room.begin(), room.end() - buffers.outputSize);
      // Without this, a failing step that never sets done would loop for ever.
      if (testing::Test::HasFailure()) break;
    }
    EXPECT_EQ(buffers.outputTotal, stream.size());
    return stream;
  }

  const Bytes text_ = Text();
  zlib::Compressor compressor_;
};

TEST_F(ZlibCompressor, EveryStreamBeginsAfresh) {
  const Bytes first = Whole();
  EXPECT_EQ(Inflate(first, text_.size()), text_);
  EXPECT_EQ(Whole(), first);
  EXPECT_EQ(Inflate(InSteps(), text_.size()), text_);
  EXPECT_EQ(Inflate(InSteps(), text_.size()), text_);

  Bytes room(100);
  zlib::Compressor::Buffers begun{text_.data(), 100, 0, room.data(), 100, 0};
  bool done = true;
  EXPECT_EQ(compressor_.CompressPartial(begun, false, done), kSuccess);
  EXPECT_FALSE(done);
  // The 100 bytes fed above must not show up in this stream.
  EXPECT_EQ(Whole(), first) << "behind an unfinished stream in steps";
}

TEST_F(ZlibCompressor, ADestinationThatIsTooSmallFailsOnlyOnce) {
  Bytes tooSmall(2);
  u32 size = 0;
  // The failed call leaves its stream unfinished; the next one has to reset it.
  EXPECT_EQ(compressor_.Compress(text_, tooSmall, size), kBadParameter);
  EXPECT_EQ(Inflate(Whole(), text_.size()), text_);
}

TEST_F(ZlibCompressor, AStepWithNothingToDoIsNoError) {
  Bytes room(100);
  zlib::Compressor::Buffers buffers{nullptr, 0, 0, room.data(), 100, 0};
  bool done = true;
  // Repeated because zlib can still write its header in the first step; the later ones, with
  // neither input nor a new flush, get Z_BUF_ERROR.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(compressor_.CompressPartial(buffers, false, done), kSuccess);
    EXPECT_FALSE(done);
  }
}

}  // namespace
