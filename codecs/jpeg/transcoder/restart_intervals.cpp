#include "codecs/jpeg/transcoder/restart_intervals.h"

#include <algorithm>
#include <bit>

#include "codecs/jpeg/markers.h"
#include "codecs/jpeg/transcoder/ac_skipper.h"
#include "codecs/jpeg/transcoder/byte_stuffing.h"
#include "codecs/jpeg/transcoder/scan_reader.h"
#include "support/bit_writer.h"

namespace jpeg {

namespace {

struct Component {
  std::shared_ptr<const HuffmanCodes> dcCodes;
  HuffmanDecoder dc;
  const AcSkipper* ac = nullptr;
  int blocksPerMcu = 1;
  i64 lastDc = 0;
};

struct Scan {
  std::array<Component, 3> components;
  std::array<std::optional<AcSkipper>, 2> acTables;  // by id
  int componentCount = 0;
  u64 mcuCount = 0;
};

// The field's own table, or the standard one when it brings none. Null for a bad table or id.
std::shared_ptr<const HuffmanCodes> FindHuffmanCodes(const TableSet& tables, int tableClass,
                                                     int id) {
  if (id > 1) return nullptr;
  ByteReader reader(tables.Find(static_cast<u8>(tableClass << 4 | id)));
  if (reader.AtEnd()) return StandardHuffmanTables()[2 * tableClass + id];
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
    std::optional<AcSkipper>& ac = scan.acTables[tables & 15];
    component.ac = ac ? &*ac : &ac.emplace(*acCodes);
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

inline std::optional<i64> ReadDifference(const HuffmanDecoder& decoder, ScanBitReader& reader) {
  const HuffmanDecoder::Symbol size = decoder.Decode(reader.Peek());
  if (size.codeLength == 0 || size.value > 15) return std::nullopt;
  const u32 top = reader.Peek() << size.codeLength;
  reader.Skip(size.codeLength + size.value);
  const i32 bits = static_cast<i32>(top >> 1 >> (31 - size.value));
  const i32 negative = static_cast<i32>(~top) >> 31;  // a mask: the sign can't be foreseen
  return bits - (negative & ((1 << size.value) - 1));
}

bool PutDifference(const HuffmanCodes& codes, i64 difference, BitWriter& writer) {
  const int size = std::bit_width(static_cast<u64>(std::abs(difference)));
  if (size > 15 || codes.symbols[size].length == 0) return false;
  const u32 bits = static_cast<u32>(difference < 0 ? difference - 1 : difference);
  writer.Put(codes.symbols[size].bits | (bits & ((1u << size) - 1)), codes.symbols[size].length);
  return true;
}

void CopyBits(ScanBitReader& from, std::size_t end, BitWriter& to) {
  ScanBitReader reader = from;
  BitWriter writer = to;
  for (std::size_t left = end - reader.Position(); left > 0;) {
    const unsigned count = std::min<std::size_t>(left, 32);
    writer.Put(BitCode{reader.Peek() >> (32 - count), count});
    reader.Skip(count);
    left -= count;
  }
  from = reader;
  to = writer;
}

// What has to be known of an interval to join it to the one before.
struct Interval {
  struct Dc {
    std::size_t start = 0, end = 0;  // of the bits of its first value
    i64 first = 0, last = 0;
  };

  std::span<const u8> data;
  std::array<Dc, 3> dc{};  // by component
  std::size_t end = 0;
};

inline bool ReadDc(const HuffmanDecoder& decoder, bool isFirst, ScanBitReader& reader,
                   Interval::Dc& dc) {
  const std::size_t start = reader.Position();
  const std::optional<i64> difference = ReadDifference(decoder, reader);
  if (!difference) return false;
  if (isFirst) dc = {start, reader.Position(), *difference, 0};
  dc.last += *difference;
  return true;
}

// Intervals do not depend on each other, so two of the same length are read side by side.
bool Measure(const Scan& scan, u64 mcuCount, Interval& a, Interval& b) {
  ScanBitReader readerA(a.data), readerB(b.data);
  for (u64 mcu = 0; mcu < mcuCount; ++mcu) {
    for (int i = 0; i < scan.componentCount; ++i) {
      const Component& component = scan.components[i];
      for (int block = 0; block < component.blocksPerMcu; ++block) {
        const bool isFirst = mcu == 0 && block == 0;
        if (!ReadDc(component.dc, isFirst, readerA, a.dc[i]) ||
            !ReadDc(component.dc, isFirst, readerB, b.dc[i]) ||
            !component.ac->SkipBlocks(readerA, readerB))
          return false;
      }
    }
    if (readerA.Overrun() || readerB.Overrun()) return false;
  }
  a.end = readerA.Position();
  b.end = readerB.Position();
  return true;
}

// Copies an interval, with each component's first DC value made a difference to the last.
bool Append(const Interval& interval, Scan& scan, BitWriter& writer) {
  ScanBitReader reader(interval.data);
  for (int i = 0; i < scan.componentCount; ++i) {
    Component& component = scan.components[i];
    const Interval::Dc& dc = interval.dc[i];
    CopyBits(reader, dc.start, writer);
    if (!PutDifference(*component.dcCodes, dc.first - component.lastDc, writer)) return false;
    reader.Skip(static_cast<unsigned>(dc.end - dc.start));
    component.lastDc = dc.last;
  }
  CopyBits(reader, interval.end, writer);
  return true;
}

}  // namespace

bool JoinRestartIntervals(const MotionJpegField& field, ByteWriter& writer) {
  Scan scan;
  if (!ReadScan(field, scan)) return false;
  std::vector<u8> unstuffed(field.data.size());
  BitWriter bits(writer.Rest());
  std::span<const u8> data = field.data;
  for (u64 left = scan.mcuCount; left > 0;) {
    const u64 mcus = std::min<u64>(left, field.restartInterval);
    std::array<Interval, 2> pair;
    const std::span<Interval> taken = std::span(pair).first(left >= 2 * mcus ? 2 : 1);
    for (std::span<u8> room = unstuffed; Interval & interval : taken) {
      left -= mcus;
      const UnstuffedRun run = UnstuffJpegData(data, room);
      if (left > 0 && (run.marker & 0xF8) != kFirstRestart) return false;
      interval.data = room.first(run.written);
      data = data.subspan(run.read);
      room = room.subspan(run.written);
    }
    pair[1].data = taken.back().data;  // one without a partner is read twice
    if (!Measure(scan, mcus, pair[0], pair[1])) return false;
    for (const Interval& interval : taken)
      if (!Append(interval, scan, bits)) return false;
  }
  bits.Put(0x7F, -bits.BitPosition() % 8);  // the last byte ends in one-bits
  writer.Reserve(bits.Written().size());
  return bits.Ok();
}

}  // namespace jpeg
