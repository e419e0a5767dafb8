/*
 * Writes a scan's headers straight into the FrameOutput, in the order in which WriteJpegHeaders
 * calls the HeaderWriter, and notes in a FieldIndex where the tables and the data begin. One path
 * serves the three stream formats: without markers, PutMarker writes nothing but still answers the
 * offset, and Align pads instead. Segment lengths go out before their contents, so a change to
 * what a segment holds needs the same change to its length.
 */
#include "codecs/jpeg/scan_header.h"

#include <algorithm>
#include <string_view>

#include "codecs/jpeg/markers.h"

namespace jpeg {
namespace {

// With the 8 bytes that Exif adds, the length is at most 65530 and fits its 16 bits.
constexpr std::size_t kMaxExifSize = 65522;
constexpr std::size_t kMaxIccSize = 255 * kIccPieceSize;  // the pieces are counted in one byte

class HeaderWriter {
 public:
  HeaderWriter(const ScanFormat& format, FrameOutput& output)
      : format_(format), output_(output), start_(output.Total()) {}

  // Offsets count from the first byte of the header.
  u32 Offset() const { return output_.Total() - start_; }

  // Starts a segment and answers its offset, as a MotionJpegHeader has it.
  u32 PutMarker(Marker code) {
    // Taken before the marker, so it points at the 0xFF, or at the length field where there are no
    // markers.
    const u32 offset = Offset();
    if (format_.HasMarkers()) {
      output_.Big<u8>(0xFF);
      output_.Big<u8>(code);
    }
    return offset;
  }

  // Motion-JPEG B begins its tables and its data at multiples of 16.
  void Align() {
    // Negating gives the distance to the next multiple: at offset 40, -40 & 15 is 8 and the header
    // grows to 48; at 48 it is 0.
    if (!format_.HasMarkers()) output_.Fill(-Offset() & 15, 0);
  }

  void Jfif(const ScanSize& size) {
    PutMarker(kApp0);
    // 2 for the length itself, 8 of text, 2 + 2 of densities and 2 for the thumbnail's size.
    output_.Big<u16>(16);
    Text({"JFIF\0\1\1\1", 8});  // version 1.1, densities in dots per inch
    output_.Big(size.horizontalDpi);
    output_.Big(size.verticalDpi);
    output_.Big<u16>(0);  // no thumbnail
  }

  void Exif(std::span<const u8> exif) {
    PutMarker(kApp1);
    output_.Big(static_cast<u16>(exif.size() + 8));
    Text({"Exif\0\0", 6});
    output_.Bytes(exif);
  }

  void Comment(std::string_view text) {
    PutMarker(kComment);
    output_.Big(static_cast<u16>(2 + text.size()));
    Text(text);
  }

  void IccProfile(std::span<const u8> profile) {
    // Rounded up: 70000 bytes make 3 pieces of 32000, 32000 and 6000. An empty profile makes none,
    // so no segment is written.
    const int pieces = static_cast<int>((profile.size() + kIccPieceSize - 1) / kIccPieceSize);
    for (int number = 1; number <= pieces; ++number) {
      const auto piece = profile.first(std::min(profile.size(), kIccPieceSize));
      profile = profile.subspan(piece.size());
      PutMarker(kApp2);
      // 2 of length, 12 of name and 2 of counters; the marker is not counted.
      output_.Big(static_cast<u16>(piece.size() + 16));
      Text({"ICC_PROFILE\0", 12});
      output_.Big(static_cast<u8>(number));
      output_.Big(static_cast<u8>(pieces));
      output_.Bytes(piece);
    }
  }

  u32 QuantTables() {
    const u32 offset = PutMarker(kQuantTables);
    const int count = format_.gray ? 1 : 2;
    output_.Big(static_cast<u16>(2 + 65 * count));
    for (int id = 0; id < count; ++id) {
      output_.Big(static_cast<u8>(id));
      for (const u8 i : kZigzag) output_.Big(format_.quantisers[id][i]);
    }
    return offset;
  }

  u32 HuffmanTables() {
    const u32 offset = PutMarker(kHuffmanTables);
    const int step = format_.gray ? 2 : 1;  // passes over the chrominance tables
    int length = 2;
    // 17 is the byte of class and number plus the 16 counts of code lengths.
    for (int kind = 0; kind < 4; kind += step)
      length += 17 + format_.huffman[kind]->table.ValueCount();
    output_.Big(static_cast<u16>(length));
    for (int kind = 0; kind < 4; kind += step) {
      const HuffmanTable& table = format_.huffman[kind]->table;
      // Kinds 0 to 3 become 0x00, 0x01, 0x10 and 0x11: the high half tells DC from AC, the low
      // half luminance from chrominance.
      output_.Big(static_cast<u8>(kind / 2 << 4 | kind % 2));
      output_.Bytes(table.counts);
      output_.Bytes(std::span(table.values).first(table.ValueCount()));
    }
    return offset;
  }

  void RestartInterval() {
    PutMarker(kRestartInterval);
    output_.Big<u16>(4);
    output_.Big(format_.restartInterval);
  }

  u32 FrameHeader(const ScanSize& size) {
    const u32 offset = PutMarker(kFrameHeader);
    const u8 components = format_.gray ? 1 : 3;
    output_.Big(static_cast<u16>(8 + 3 * components));
    output_.Big<u8>(8);  // bits a sample
    output_.Big(size.height);
    output_.Big(size.width);
    output_.Big(components);
    for (u8 id = 1; id <= components; ++id) {
      output_.Big(id);
      // The enumerator's value goes out as the sampling byte itself, so Sampling cannot be
      // renumbered freely.
      output_.Big(static_cast<u8>(id == 1 ? format_.sampling : Sampling::k444));
      output_.Big<u8>(id == 1 ? 0 : 1);  // quantiser
    }
    return offset;
  }

  u32 ScanHeader() {
    const u32 offset = PutMarker(kScanHeader);
    const u8 components = format_.gray ? 1 : 3;
    output_.Big(static_cast<u16>(6 + 2 * components));
    output_.Big(components);
    for (u8 id = 1; id <= components; ++id) {
      output_.Big(id);
      output_.Big<u8>(id == 1 ? 0x00 : 0x11);  // Huffman tables
    }
    Text({"\0\x3F\0", 3});  // all coefficients at once
    return offset;
  }

 private:
  void Text(std::string_view text) {
    output_.Bytes({reinterpret_cast<const u8*>(text.data()), text.size()});
  }

  const ScanFormat& format_;
  FrameOutput& output_;
  u32 start_;
};

}  // namespace

Status WriteJpegHeaders(const ScanFormat& format, const ScanSize& size,
                        const Attachments& attachments, FrameOutput& output, FieldIndex& index) {
  const bool useExif = format.stream == StreamFormat::kJpeg && !attachments.exif.empty();
  // Checked before the first byte goes out, so that a refusal leaves the output untouched.
  if ((useExif && attachments.exif.size() > kMaxExifSize) ||
      attachments.iccProfile.size() > kMaxIccSize)
    return kBadParameter;

  HeaderWriter writer(format, output);
  if (format.HasMarkers()) {
    writer.PutMarker(kImageStart);
    if (useExif)
      writer.Exif(attachments.exif);
    else
      writer.Jfif(size);
    writer.Comment("BrindleMark\n");
  }
  if (format.stream != StreamFormat::kJpeg) {
    if (format.HasMarkers()) {
      writer.PutMarker(kApp1);
      output.Big<u16>(2 + MotionJpegHeader::kSize);
    }
    // Counts from the start of the output, unlike the offsets below, which count from the start of
    // this header.
    index.position = output.Total();
    output.Fill(MotionJpegHeader::kSize, 0);
  }
  if (!format.HasMarkers()) output.Fill(8, 0);

  writer.Align();
  index.header.quantTableOffset = writer.QuantTables();
  writer.Align();
  index.header.huffmanTableOffset = writer.HuffmanTables();
  if (format.restartInterval != 0) writer.RestartInterval();
  index.header.frameHeaderOffset = writer.FrameHeader(size);
  if (format.HasMarkers()) writer.IccProfile(attachments.iccProfile);
  index.header.scanHeaderOffset = writer.ScanHeader();
  writer.Align();
  index.header.dataOffset = writer.Offset();
  return output.Result();
}

}  // namespace jpeg
