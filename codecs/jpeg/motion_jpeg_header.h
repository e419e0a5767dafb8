#pragma once

#include <optional>

#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace jpeg {

// Indexes one Motion-JPEG field. Offsets count from the first byte of the field: the SOI marker in
// format A, the header itself in format B. Format A points at the 0xFF of a segment's marker,
// format B, which has no markers, at the segment's length. An offset of 0 means that the field has
// no such segment.
struct MotionJpegHeader {
  static constexpr std::size_t kSize = 40;  // as stored: a reserved word, 'mjpg', then the members

  u32 fieldSize = 0;        // through the last data byte; format A: through the EOI marker
  u32 paddedFieldSize = 0;  // with the fill behind it
  u32 nextFieldOffset = 0;  // 0 in the last field of a frame
  u32 quantTableOffset = 0;
  u32 huffmanTableOffset = 0;
  u32 frameHeaderOffset = 0;
  u32 scanHeaderOffset = 0;
  u32 dataOffset = 0;  // first entropy-coded byte
};

// Reads a header at the reader's position; nothing when it is cut short or lacks the 'mjpg' tag.
inline std::optional<MotionJpegHeader> ReadMotionJpegHeader(ByteReader& reader) {
  reader.Skip(4);
  const FourCC tag = reader.Big<u32>();
  MotionJpegHeader header;
  for (u32* member : {&header.fieldSize, &header.paddedFieldSize, &header.nextFieldOffset,
                      &header.quantTableOffset, &header.huffmanTableOffset,
                      &header.frameHeaderOffset, &header.scanHeaderOffset, &header.dataOffset})
    *member = reader.Big<u32>();
  if (!reader.Ok() || tag != 'mjpg') return std::nullopt;
  return header;
}

inline void WriteMotionJpegHeader(const MotionJpegHeader& header, ByteWriter& writer) {
  for (const u32 word : {u32{0}, u32{'mjpg'}, header.fieldSize, header.paddedFieldSize,
                         header.nextFieldOffset, header.quantTableOffset, header.huffmanTableOffset,
                         header.frameHeaderOffset, header.scanHeaderOffset, header.dataOffset})
    writer.Big(word);
}

}  // namespace jpeg
