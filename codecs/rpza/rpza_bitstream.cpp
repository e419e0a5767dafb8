/*
 * Reads and writes the 'rpza' frame header and finds where block rows end without drawing them.
 * FrameSize gives a frame's length where the header names it; otherwise TakeHeader, then
 * SkipBlockRows, walk the data row by row with MeasureBlockRow.
 */
#include "codecs/rpza/rpza_bitstream.h"

namespace rpza {

u32 FrameSize(const Header& header) {
  switch (header[0]) {
    case 0xE0:
    case 0xE1:
      return header[1] << 16 | header[2] << 8 | header[3];
    case 0xF0:
      // The low bit of the second byte lands on bit 15, above the seven bits kept of the third: F0
      // 01 82 03 gives 0x8203.
      return header[1] << 15 | (header[2] & 0x7F) << 8 | header[3];
    default:
      return 0;
  }
}

void StoreFrameHeader(std::span<u8, kHeaderBytes> header, std::size_t frameSize) {
  const u32 size = frameSize <= 0xFFFFFF ? static_cast<u32>(frameSize) : 0;
  StoreBig(header.data(), 0xE1000000 | size);
}

std::optional<std::size_t> MeasureBlockRow(std::span<const u8> data, int blocksAcross) {
  ByteReader reader(data);
  for (int blocks = 0; blocks < blocksAcross;) {
    const std::size_t start = reader.Position();
    const Element element = TakeElement(reader);
    // An unknown element takes 4 bytes in all, or 2 from 0xF0 on, and covers no block.
    if (element.kind == Element::kUnknown) reader.Skip(data[start] < 0xF0 ? 3 : 1);
    if (!reader.Ok()) return std::nullopt;
    blocks += element.blocks;
  }
  return reader.Position();
}

Status TakeHeader(FrameData& data, Header& header) {
  if (data.Load(header.size())) return kBufferTooSmall;
  const std::span<const u8> bytes = data.Ready();
  if (bytes.size() < header.size()) return kDamagedData;
  std::copy_n(bytes.begin(), header.size(), header.begin());
  data.Skip(header.size());
  return kSuccess;
}

bool SkipBlockRows(const Header& header, FrameData& data, int blocksAcross, int blockRows) {
  if (header[0] >= 0xF0) return false;
  for (; blockRows > 0; --blockRows) {
    // Loads as much as a row can need, so that it is measured whole.
    if (data.Load(static_cast<std::size_t>(blocksAcross) * kLargestBlockBytes)) return false;
    const std::optional<std::size_t> row = MeasureBlockRow(data.Ready(), blocksAcross);
    if (!row) return false;
    data.Skip(*row);
  }
  return true;
}

}  // namespace rpza
