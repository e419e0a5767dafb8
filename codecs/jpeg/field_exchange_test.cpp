/*
 * Compares joined frames with those that the compressor makes directly from the same levels, byte
 * for byte, and checks that missing or cut fields give nothing. Combined chooses and joins in one
 * go and turns a refusal into an empty vector, so that both outcomes can be compared alike.
 */
#include "codecs/jpeg/field_exchange.h"

#include <gtest/gtest.h>

#include "codecs/jpeg/field_exchange_testing.h"

namespace jpeg {
namespace {

using Bytes = std::vector<u8>;

Bytes Combined(u32 flags, std::span<const u8> one, std::span<const u8> two, StreamFormat stream) {
  const auto fields = ChooseFields(flags, one, two, stream == StreamFormat::kMotionJpegA);
  Bytes output(fields ? fields->Size() : 0);
  if (fields) JoinFields(*fields, output);
  return output;
}

TEST(FieldExchange, GivesTheFrameThatTheCompressorMakesOfThoseFields) {
  constexpr u8 kLevels[] = {10, 80, 150, 220};
  for (const StreamFormat stream : {StreamFormat::kMotionJpegA, StreamFormat::kMotionJpegB}) {
    // A field's noise depends on its rows, so those that change places are swapped back.
    const Bytes one = FrameOfLevels(stream, 16, 16, kLevels[0], kLevels[1]);
    const Bytes two = FrameOfLevels(stream, 16, 16, kLevels[2], kLevels[3]);
    // FrameOfLevels answers an empty frame when compression fails, and empty frames would compare
    // equal without any field having been joined.
    ASSERT_FALSE(one.empty());
    for (const int even : {0, 2})
      for (const int odd : {1, 3}) {
        const Bytes wanted = FrameOfLevels(stream, 16, 16, kLevels[even], kLevels[odd]);
        // Source even goes to the first place and source odd to the second: for 2 and 1 the flags
        // are 0x10 | 0x08 = 0x18.
        EXPECT_EQ(Combined(1 << 2 * even | 2 << 2 * odd, one, two, stream), wanted);
        const Bytes swapped = Combined(2 << 2 * even | 1 << 2 * odd, one, two, stream);
        EXPECT_NE(swapped, wanted);
        // The swapped frame is itself the source here, so this also shows that its rewritten links
        // can be followed.
        EXPECT_EQ(Combined(0x06, swapped, {}, stream), wanted);
      }
    // With several sources named, 0 goes before 1 and 2, and 3 goes before them all.
    EXPECT_EQ(Combined(0x3F, one, two, stream), Combined(0x03, one, two, stream));
    EXPECT_EQ(Combined(0xFF, one, two, stream), Combined(0xC0, one, two, stream));
  }
}

TEST(FieldExchange, RefusesFieldsThatAreNotThere) {
  for (const StreamFormat stream : {StreamFormat::kMotionJpegA, StreamFormat::kMotionJpegB}) {
    const Bytes frame = FrameOfLevels(stream, 16, 16, 10, 80);
    // 0x09 takes both fields of the first frame in their own order. The bytes of the second are a
    // view into frame and serve below as a frame without a second field.
    const auto last = ChooseFields(0x09, frame, {}, stream == StreamFormat::kMotionJpegA)->second;
    EXPECT_EQ(Combined(0x09, last.bytes, {}, stream), Bytes{}) << "a frame of one field";
    EXPECT_EQ(Combined(0x01, frame, {}, stream), Bytes{}) << "no source for the second";
    for (std::size_t size = 0; size < frame.size(); ++size)
      ASSERT_EQ(Combined(0x09, std::span(frame).first(size), {}, stream), Bytes{}) << size;
  }
}

}  // namespace
}  // namespace jpeg
