#include "codecs/jpeg/transcoder/restart_intervals.h"

#include <algorithm>
#include <bit>

#include "codecs/jpeg/transcoder/byte_stuffing.h"
#include "codecs/jpeg/transcoder/scan_reader.h"
#include "support/bit_writer.h"

namespace jpeg {

namespace {

struct Component {
  std::shared_ptr<const HuffmanCodes> dcCodes;
  HuffmanDecoder dc, ac;
  int blocksPerMcu = 1;
  i64 lastDc = 0;
};

struct Scan {
  std::array<Component, 3> components;
  int componentCount = 0;
  u64 mcuCount = 0;
};

// The field's own table, or the standard one when it brings none. Null for a bad table or id.
std::shared_ptr<const HuffmanCodes> FindHuffmanCodes(const TableSet& tables, int tableClass,
                                                     int id) {
  constexpr const HuffmanTable* standard[2][2] = {{&kLuminanceDcHuffman, &kChrominanceDcHuffman},
                                                  {&kLuminanceAcHuffman, &kChrominanceAcHuffman}};
  if (id > 1) return nullptr;
  ByteReader reader(tables.Find(static_cast<u8>(tableClass << 4 | id)));
  if (reader.AtEnd()) return BuildHuffmanCodes(*standard[tableClass][id]);
  HuffmanTable table;
  reader.Skip(1);
  std::ranges::copy(reader.Take(table.counts.size()), table.counts.begin());
  if (reader.Remaining() > table.values.size()) return nullptr;
  std::ranges::copy(reader.Take(reader.Remaining()), table.values.begin());
  return BuildHuffmanCodes(table);
}

// The components of both headers stand in the same order.
bool ReadScan(const MotionJpegField& field, Scan& scan) {
  scan.componentCount = field.frameHeader[kFrameComponentCount];
  u32 mcuWidth = 8, mcuHeight = 8;
  for (int i = 0; i < scan.componentCount; ++i) {
    Component& component = scan.components[i];
    const u8 tables = field.scanHeader[kScanComponentCount + 2 + 2 * i];
    component.dcCodes = FindHuffmanCodes(field.huffmanTables, 0, tables >> 4);
    const auto acCodes = FindHuffmanCodes(field.huffmanTables, 1, tables & 15);
    if (!component.dcCodes || !acCodes) return false;
    component.dc.Build(*component.dcCodes);
    component.ac.Build(*acCodes);
    // A single component has one block in its MCU, whatever its sampling says.
    if (scan.componentCount == 1) break;
    const u8 sampling = field.frameHeader[kFrameComponentCount + 2 + 3 * i];
    const u32 across = sampling >> 4, down = sampling & 15;
    component.blocksPerMcu = across * down;
    mcuWidth = std::max(mcuWidth, 8 * across);
    mcuHeight = std::max(mcuHeight, 8 * down);
  }
  const u32 height = LoadBig<u16>(&field.frameHeader[3]);
  const u32 width = LoadBig<u16>(&field.frameHeader[5]);
  scan.mcuCount = u64{(width + mcuWidth - 1) / mcuWidth} * ((height + mcuHeight - 1) / mcuHeight);
  return scan.mcuCount != 0;
}

// A DC difference is the number of its bits, coded, and the bits, of which a negative one has those
// of the number below it (ISO/IEC 10918-1, F.1.2.1).

std::optional<i64> ReadDifference(const HuffmanDecoder& decoder, ScanBitReader& reader) {
  const HuffmanDecoder::Symbol size = decoder.Decode(reader.Peek());
  if (size.codeLength == 0 || size.value > 15) return std::nullopt;
  reader.Skip(size.codeLength);
  if (size.value == 0) return 0;
  const i64 bits = reader.Peek() >> (32 - size.value);
  reader.Skip(size.value);
  return bits >> (size.value - 1) != 0 ? bits : bits - (i64{1} << size.value) + 1;
}

bool PutDifference(const HuffmanCodes& codes, i64 difference, BitWriter& writer) {
  const int size = std::bit_width(static_cast<u64>(std::abs(difference)));
  if (size > 15 || codes.symbols[size].length == 0) return false;
  const u32 bits = static_cast<u32>(difference < 0 ? difference - 1 : difference);
  writer.Put(codes.symbols[size].bits | (bits & ((1u << size) - 1)), codes.symbols[size].length);
  return true;
}

bool SkipAcValues(const HuffmanDecoder& decoder, ScanBitReader& reader) {
  for (int k = 1; k < 64;) {
    const HuffmanDecoder::Symbol symbol = decoder.Decode(reader.Peek());
    if (symbol.codeLength == 0) return false;
    const int zeros = symbol.value >> 4, size = symbol.value & 15;
    reader.Skip(symbol.codeLength + size);
    if (size == 0 && zeros != 15) break;  // end of block
    k += zeros + 1;
  }
  return true;
}

void CopyBits(ScanBitReader& from, std::size_t end, BitWriter& to) {
  while (from.Position() < end) {
    const unsigned count = std::min<std::size_t>(end - from.Position(), 32);
    to.Put(from.Peek() >> (32 - count), count);
    from.Skip(count);
  }
}

bool JoinInterval(std::span<const u8> data, u64 mcuCount, Scan& scan, BitWriter& writer) {
  ScanBitReader reader(data), copied(data);
  for (u64 mcu = 0; mcu < mcuCount; ++mcu) {
    for (Component& component : std::span(scan.components).first(scan.componentCount))
      for (int block = 0; block < component.blocksPerMcu; ++block) {
        const std::size_t start = reader.Position();
        const std::optional<i64> difference = ReadDifference(component.dc, reader);
        if (!difference) return false;
        if (mcu == 0 && block == 0) {
          // Here the difference is the value itself.
          CopyBits(copied, start, writer);
          if (!PutDifference(*component.dcCodes, *difference - component.lastDc, writer))
            return false;
          copied = reader;
          component.lastDc = 0;
        }
        component.lastDc += *difference;
        if (!SkipAcValues(component.ac, reader)) return false;
      }
    if (reader.Overrun()) return false;
  }
  CopyBits(copied, reader.Position(), writer);
  return true;
}

}  // namespace

bool JoinRestartIntervals(const MotionJpegField& field, ByteWriter& writer) {
  Scan scan;
  if (!ReadScan(field, scan)) return false;
  std::vector<u8> interval(field.data.size());
  BitWriter bits(writer.Rest());
  std::span<const u8> data = field.data;
  for (u64 left = scan.mcuCount; left > 0;) {
    const u64 mcus = std::min<u64>(left, field.restartInterval);
    left -= mcus;
    const UnstuffedRun run = UnstuffJpegData(data, interval);
    data = data.subspan(run.read);
    if (left > 0 && (run.marker & 0xF8) != 0xD0) return false;
    if (!JoinInterval(std::span(interval).first(run.written), mcus, scan, bits)) return false;
  }
  bits.Put(0x7F, -bits.BitPosition() % 8);  // the last byte ends in one-bits
  writer.Reserve(bits.Written().size());
  return bits.Ok();
}

}  // namespace jpeg
