/*
 * Reads and writes one field of format A, where segments follow each other behind markers and a
 * header inside an APP1 segment gives sizes and offsets. The reader takes just the field size and
 * the offset of the next field from that header and finds tables, frame header and scan header by
 * walking the segments. The writer lays the field out in one pass, noting offsets as it goes, and
 * fills in the header last.
 */
#include "codecs/jpeg/markers.h"
#include "codecs/jpeg/motion_jpeg_field.h"
#include "codecs/jpeg/transcoder/byte_stuffing.h"

namespace jpeg {

namespace {

void WriteMarker(ByteWriter& writer, Marker marker) {
  writer.Big(static_cast<u16>(0xFF00 | marker));
}

}  // namespace

std::optional<MotionJpegField> ParseMjpegAField(std::span<const u8> source, FieldPlace place) {
  const auto headerPosition = FindMotionJpegHeader(source);
  if (!headerPosition) return std::nullopt;
  ByteReader reader(source);
  reader.Seek(*headerPosition);
  const MotionJpegHeader header = *ReadMotionJpegHeader(reader);

  MotionJpegField field;
  reader.Seek(0);
  // Segments may come in any order before the scan header, which ends the walk because the coded
  // data begins right behind it.
  while (field.scanHeader.empty()) {
    const u8 marker = NextSegment(reader);
    if (marker >= kApp0) {
      TakeSegment(reader);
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
        field.restartInterval = ByteReader(TakeSegment(reader)).Big<u16>();
        break;
      case kLineCount:
        TakeSegment(reader);
        break;
      default:  // not baseline, or no marker at all
        return std::nullopt;
    }
  }
  // A scan header can turn up before any frame header, and the comparison below indexes both.
  if (field.frameHeader.empty()) return std::nullopt;
  // Format B can't hold a field whose components come in scans of their own.
  if (field.scanHeader[kScanComponentCount] != field.frameHeader[kFrameComponentCount])
    return std::nullopt;

  const std::size_t start = reader.Position();
  // The field size counts from the start of the source, headers included. Below start the unsigned
  // subtraction would wrap, and above the source's size the span would reach outside it.
  if (header.fieldSize < start || header.fieldSize > source.size()) return std::nullopt;
  field.data = source.subspan(start, header.fieldSize - start);
  // A second field keeps 0 here, whatever its header says, so the written header names no further
  // field.
  if (place == FieldPlace::kFirst) field.nextFieldOffset = header.nextFieldOffset;
  return field;
}

// The restart interval is not written, so the field must have none, as is the case with those from
// ParseMjpegBField.
bool WriteMjpegAField(const MotionJpegField& field, ByteWriter& writer) {
  const std::size_t start = writer.Position();
  const auto offset = [&] { return static_cast<u32>(writer.Position() - start); };
  // The negated offset wraps as an unsigned number, which leaves the distance to the next multiple
  // of 16: at 75 it is 5, at 80 it is 0.
  const auto fill = [&] { writer.Fill(-offset() % 16, 0xFF); };

  MotionJpegHeader header;
  WriteMarker(writer, kImageStart);
  WriteMarker(writer, kApp1);
  writer.Big(static_cast<u16>(2 + MotionJpegHeader::kSize));
  // The header's room is set aside now and written at the end, when the offsets are known.
  ByteWriter headerWriter(writer.Reserve(MotionJpegHeader::kSize));
  if (!field.quantTables.Empty()) {
    // The fill has to come before the offset is taken, so that the offset points at the marker and
    // not at the fill.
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
  // The data is stuffed straight into the rest of the output; reserving its size afterwards moves
  // the writer behind it.
  const auto size = StuffJpegData(field.data, writer.Rest());
  if (!size) return false;
  writer.Reserve(*size);
  WriteMarker(writer, kImageEnd);
  header.fieldSize = offset();
  fill();
  header.paddedFieldSize = offset();
  // The old offset tells just that another field follows. Its value comes from this field's new
  // size, since the next one is written right behind the fill.
  if (field.nextFieldOffset != 0) header.nextFieldOffset = header.paddedFieldSize;
  WriteMotionJpegHeader(header, headerWriter);
  return writer.Ok();
}

}  // namespace jpeg
