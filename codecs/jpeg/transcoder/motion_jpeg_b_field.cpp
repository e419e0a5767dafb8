/*
 * Reads and writes one field of format B, which starts with the header and reaches its parts
 * through offsets, with no markers and no stuffed bytes. The reader follows those offsets and cuts
 * out the coded data. The writer puts the parts in order, turns format A data into plain bits, and
 * fills in the header last. Data with restart intervals goes through JoinRestartIntervals, other
 * data through CopyUnstuffed.
 */
#include "codecs/jpeg/motion_jpeg_field.h"
#include "codecs/jpeg/motion_jpeg_header.h"
#include "codecs/jpeg/transcoder/byte_stuffing.h"
#include "codecs/jpeg/transcoder/restart_intervals.h"

namespace jpeg {

namespace {

// Copies coded data without stuffed bytes and markers.
bool CopyUnstuffed(std::span<const u8> data, ByteWriter& writer) {
  // Unstuffing does not lengthen the data, so one check up front covers all runs. It asks for the
  // stuffed size: 0x12 0xFF 0 0x34 needs four bytes of room though three are written.
  if (writer.Remaining() < data.size()) return false;
  // A run ends at a marker and counts it as read, so the next one starts behind it. The end of
  // image marker that closes format A data is dropped this way.
  while (!data.empty()) {
    const UnstuffedRun run = UnstuffJpegData(data, writer.Rest());
    writer.Reserve(run.written);
    data = data.subspan(run.read);
  }
  return true;
}

}  // namespace

std::optional<MotionJpegField> ParseMjpegBField(std::span<const u8> source, FieldPlace place,
                                                FieldSizes sizes) {
  ByteReader reader(source);
  const auto header = ReadMotionJpegHeader(reader);
  if (!header) return std::nullopt;

  MotionJpegField field;
  // A damaged table segment counts as none: the decoder may have tables of its own.
  if (header->quantTableOffset != 0) {
    reader.Seek(header->quantTableOffset);
    WalkQuantTableSegment(reader, field.quantTables);
  }
  if (header->huffmanTableOffset != 0) {
    reader.Seek(header->huffmanTableOffset);
    WalkHuffmanTableSegment(reader, field.huffmanTables);
  }
  reader.Seek(header->frameHeaderOffset);
  field.frameHeader = WalkFrameHeaderSegment(reader);
  reader.Seek(header->scanHeaderOffset);
  field.scanHeader = WalkScanHeaderSegment(reader);
  if (!reader.Ok() || field.frameHeader.empty() || field.scanHeader.empty()) return std::nullopt;

  // This has to precede the choice of the end, which depends on the offset when the sizes are
  // wrong.
  if (place == FieldPlace::kFirst) field.nextFieldOffset = header->nextFieldOffset;
  std::size_t end = header->fieldSize;
  if (sizes == FieldSizes::kWrong)
    end = field.nextFieldOffset != 0 ? field.nextFieldOffset : source.size();
  // Both bounds are needed: the data must end inside the source, and an offset behind the end
  // would make the unsigned length wrap.
  if (end > source.size() || header->dataOffset > end) return std::nullopt;
  field.data = source.subspan(header->dataOffset, end - header->dataOffset);
  return field;
}

bool WriteMjpegBField(const MotionJpegField& field, ByteWriter& writer) {
  const std::size_t start = writer.Position();
  const auto offset = [&] { return static_cast<u32>(writer.Position() - start); };

  MotionJpegHeader header;
  ByteWriter headerWriter(writer.Reserve(MotionJpegHeader::kSize));
  if (!field.quantTables.Empty()) {
    header.quantTableOffset = offset();
    field.quantTables.WriteSegment(writer);
  }
  if (!field.huffmanTables.Empty()) {
    header.huffmanTableOffset = offset();
    field.huffmanTables.WriteSegment(writer);
  }
  header.frameHeaderOffset = offset();
  writer.Bytes(field.frameHeader);
  header.scanHeaderOffset = offset();
  writer.Bytes(field.scanHeader);
  // The data starts at a multiple of 16 from the field's start: headers that end at 59 get 5 bytes
  // of fill.
  writer.Fill(-offset() % 16, 0);
  header.dataOffset = offset();
  // Restart markers have no place in format B, and dropping them alone would spoil the DC values,
  // which start afresh in each interval. Joining recodes them.
  const bool copied = field.restartInterval == 0 ? CopyUnstuffed(field.data, writer)
                                                 : JoinRestartIntervals(field, writer);
  if (!copied) return false;
  // No fill follows the data, so both sizes are the same.
  header.fieldSize = header.paddedFieldSize = offset();
  if (field.nextFieldOffset != 0) header.nextFieldOffset = header.fieldSize;
  WriteMotionJpegHeader(header, headerWriter);
  return writer.Ok();
}

}  // namespace jpeg
