#include "codecs/jpeg/motion_jpeg_field.h"
#include "codecs/jpeg/motion_jpeg_header.h"
#include "codecs/jpeg/transcoder/byte_stuffing.h"

namespace jpeg {

namespace {

// Marker codes, each behind a 0xFF byte.
enum Marker : u8 {
  kFrameHeader = 0xC0,
  kHuffmanTables = 0xC4,
  kImageStart = 0xD8,
  kImageEnd = 0xD9,
  kScanHeader = 0xDA,
  kQuantTables = 0xDB,
  kLineCount = 0xDC,
  kRestartInterval = 0xDD,
  kApp1 = 0xE1,
};

void WriteMarker(ByteWriter& writer, Marker marker) {
  writer.Big(static_cast<u16>(0xFF00 | marker));
}

// The code of the next marker. Anything before it is passed over.
u8 NextMarker(ByteReader& reader) {
  while (reader.Ok() && reader.Big<u8>() != 0xFF) {
  }
  u8 code = 0xFF;
  while (code == 0xFF) code = reader.Big<u8>();
  return code;
}

}  // namespace

std::optional<MotionJpegField> ParseMjpegAField(std::span<const u8> source, FieldPlace place) {
  MotionJpegField field;
  std::optional<MotionJpegHeader> header;
  ByteReader reader(source);
  while (field.scanHeader.empty()) {
    const u8 marker = NextMarker(reader);
    if (marker == 0x01 || (marker >= 0xD0 && marker <= 0xD9)) continue;  // nothing follows these
    if (marker >= 0xE0) {
      const u16 length = reader.Big<u16>();
      if (length < 2) return std::nullopt;
      ByteReader data(reader.Take(length - 2));
      if (marker == kApp1)
        if (const auto found = ReadMotionJpegHeader(data)) header = found;
      continue;
    }
    switch (marker) {
      case kFrameHeader:
        field.frameHeader = WalkFrameHeaderSegment(reader);
        if (field.frameHeader.empty()) return std::nullopt;
        break;
      case kHuffmanTables:
        if (!WalkHuffmanTableSegment(reader, field.huffmanTables)) return std::nullopt;
        break;
      case kQuantTables:
        if (!WalkQuantTableSegment(reader, field.quantTables)) return std::nullopt;
        break;
      case kScanHeader:
        field.scanHeader = WalkScanHeaderSegment(reader);
        if (field.scanHeader.empty()) return std::nullopt;
        break;
      case kRestartInterval:
        reader.Skip(2);
        field.restartInterval = reader.Big<u16>();
        break;
      case kLineCount:
        reader.Skip(4);
        break;
      default:  // not baseline, or no marker at all
        return std::nullopt;
    }
  }
  if (!header || field.frameHeader.empty()) return std::nullopt;
  // Format B can't hold a field whose components come in scans of their own.
  if (field.scanHeader[kScanComponentCount] != field.frameHeader[kFrameComponentCount])
    return std::nullopt;

  const std::size_t start = reader.Position();
  if (header->fieldSize < start || header->fieldSize > source.size()) return std::nullopt;
  field.data = source.subspan(start, header->fieldSize - start);
  if (place == FieldPlace::kFirst) field.nextFieldOffset = header->nextFieldOffset;
  return field;
}

bool WriteMjpegAField(const MotionJpegField& field, ByteWriter& writer) {
  const std::size_t start = writer.Position();
  const auto offset = [&] { return static_cast<u32>(writer.Position() - start); };
  const auto fill = [&] { writer.Fill(-offset() % 16, 0xFF); };

  MotionJpegHeader header;
  WriteMarker(writer, kImageStart);
  WriteMarker(writer, kApp1);
  writer.Big(static_cast<u16>(2 + MotionJpegHeader::kSize));
  ByteWriter headerWriter(writer.Reserve(MotionJpegHeader::kSize));
  if (!field.quantTables.Empty()) {
    fill();
    header.quantTableOffset = offset();
    WriteMarker(writer, kQuantTables);
    field.quantTables.WriteSegment(writer);
  }
  if (!field.huffmanTables.Empty()) {
    fill();
    header.huffmanTableOffset = offset();
    WriteMarker(writer, kHuffmanTables);
    field.huffmanTables.WriteSegment(writer);
  }
  header.frameHeaderOffset = offset();
  WriteMarker(writer, kFrameHeader);
  writer.Bytes(field.frameHeader);
  header.scanHeaderOffset = offset();
  WriteMarker(writer, kScanHeader);
  writer.Bytes(field.scanHeader);
  header.dataOffset = offset();
  const auto size = StuffJpegData(field.data, writer.Rest());
  if (!size) return false;
  writer.Reserve(*size);
  WriteMarker(writer, kImageEnd);
  header.fieldSize = offset();
  fill();
  header.paddedFieldSize = offset();
  if (field.nextFieldOffset != 0) header.nextFieldOffset = header.paddedFieldSize;
  WriteMotionJpegHeader(header, headerWriter);
  return writer.Ok();
}

}  // namespace jpeg
