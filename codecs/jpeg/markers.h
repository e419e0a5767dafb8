#pragma once

#include "codecs/jpeg/motion_jpeg_header.h"

// The segments that lead to a scan, as a stream with markers has them.
namespace jpeg {

// Codes, each behind a 0xFF byte.
enum Marker : u8 {
  kFrameHeader = 0xC0,
  kHuffmanTables = 0xC4,
  kFirstRestart = 0xD0,  // of eight
  kImageStart = 0xD8,
  kImageEnd = 0xD9,
  kScanHeader = 0xDA,
  kQuantTables = 0xDB,
  kLineCount = 0xDC,
  kRestartInterval = 0xDD,
  kApp0 = 0xE0,
  kApp1 = 0xE1,
  kApp2 = 0xE2,
  kComment = 0xFE,
};

// The code of the next segment, and the reader at its length. What belongs to no segment is passed
// over; 0 stands for the end of the data, and for a byte that is no marker.
u8 NextSegment(ByteReader& reader);
// The contents, from behind the length on.
std::span<const u8> TakeSegment(ByteReader& reader);

// Where a field of format A holds its header; nothing when it has none.
std::optional<std::size_t> FindMotionJpegHeader(std::span<const u8> field);

}  // namespace jpeg
