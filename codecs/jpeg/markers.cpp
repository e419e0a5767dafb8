/*
 * Walks the segments of a JPEG stream with a reader that the functions share and advance.
 * NextSegment stops at a segment's length, and TakeSegment must consume the contents before the
 * next search, or their bytes would be searched for markers.
 */
#include "codecs/jpeg/markers.h"

namespace jpeg {
namespace {

constexpr bool StandsAlone(u8 marker) {
  constexpr u8 kTemporary = 0x01;
  return marker == kTemporary || (marker >= kFirstRestart && marker <= kImageEnd);
}

}  // namespace

u8 NextSegment(ByteReader& reader) {
  // A code that stands alone, just to enter the loop.
  u8 code = kImageStart;
  while (StandsAlone(code)) {
    while (reader.Ok() && reader.Big<u8>() != 0xFF) {
    }
    code = 0xFF;
    while (code == 0xFF) code = reader.Big<u8>();
  }
  return code;
}

std::span<const u8> TakeSegment(ByteReader& reader) {
  const std::size_t length = reader.Big<u16>();
  return reader.Take(length - sizeof(u16));  // a length below 2 is longer than any data
}

std::optional<std::size_t> FindMotionJpegHeader(std::span<const u8> field) {
  ByteReader reader(field);
  for (u8 marker; (marker = NextSegment(reader)) != 0 && marker != kScanHeader;) {
    // Counted from the start of the field, past the 2 length bytes.
    const std::size_t position = reader.Position() + sizeof(u16);
    ByteReader contents(TakeSegment(reader));
    if (marker == kApp1 && ReadMotionJpegHeader(contents)) return position;
  }
  return std::nullopt;
}

}  // namespace jpeg
