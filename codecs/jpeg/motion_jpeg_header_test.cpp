/*
 * Writes a header with distinct members, then reads it back from every shorter length and with a
 * damaged tag.
 */
#include "codecs/jpeg/motion_jpeg_header.h"

#include <gtest/gtest.h>

#include <array>

namespace jpeg {
namespace {

TEST(MotionJpegHeader, IsReadWholeOrNotAtAll) {
  std::array<u8, MotionJpegHeader::kSize> bytes;
  ByteWriter writer(bytes);
  WriteMotionJpegHeader({1, 2, 3, 4, 5, 6, 7, 0x08090A0B}, writer);
  // The last of ten 4-byte words starts at byte 36; its four different bytes reveal a wrong byte
  // order.
  EXPECT_EQ(LoadBig<u32>(&bytes[36]), 0x08090A0Bu);

  for (std::size_t size = 0; size <= bytes.size(); ++size) {
    ByteReader reader{std::span(bytes).first(size)};
    const auto header = ReadMotionJpegHeader(reader);
    ASSERT_EQ(header.has_value(), size == bytes.size());
    if (header) {
      EXPECT_EQ(header->fieldSize, 1u);
      EXPECT_EQ(header->dataOffset, 0x08090A0Bu);
    }
  }
  bytes[7] = 'G';
  ByteReader reader(bytes);
  EXPECT_FALSE(ReadMotionJpegHeader(reader)) << "not tagged as a field";
}

}  // namespace
}  // namespace jpeg
