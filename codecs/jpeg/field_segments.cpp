/*
 * Checks the table and header segments of a JPEG field against the baseline limits and passes them
 * on as views, without decoding them. Both table walkers share WalkTableSegment, which cuts a
 * segment into tables with the help of a small skipping function and gathers them in a TableSet;
 * that can write them out again as one segment. The data read must outlive the sets and spans.
 */
#include "codecs/jpeg/field_segments.h"

#include <numeric>

namespace jpeg {

// A known id keeps its slot and gets the new bytes; a new one takes the next slot. Four slots
// suffice for one kind of table, since the walkers let through only the ids 0 to 3, or 0x00, 0x01,
// 0x10 and 0x11. One set must therefore not mix both kinds.
void TableSet::Define(u8 id, std::span<const u8> table) {
  std::size_t at = 0;
  while (at < count_ && tables_[at].id != id) ++at;
  if (at == count_) ++count_;
  tables_[at] = {id, table};
}

std::span<const u8> TableSet::Find(u8 id) const {
  for (const Table& table : std::span(tables_).first(count_))
    if (table.id == id) return table.bytes;
  return {};
}

void TableSet::WriteSegment(ByteWriter& writer) const {
  const auto tables = std::span(tables_).first(count_);
  // The length counts its own two bytes: two tables of 65 bytes give 132.
  std::size_t length = 2;
  for (const Table& table : tables) length += table.bytes.size();
  writer.Big(static_cast<u16>(length));
  for (const Table& table : tables) writer.Bytes(table.bytes);
}

namespace {

// skipTable passes over one table and answers its id, or nothing when the table breaks the rules.
template <class SkipTable>
bool WalkTableSegment(ByteReader& reader, TableSet& tables, SkipTable skipTable) {
  const u16 length = reader.Big<u16>();
  // The length includes its own field, so less than 2 would make the subtraction below negative.
  if (length < 2) return false;
  const std::span<const u8> segment = reader.Take(length - 2);
  // Tables gather in a copy, so that a segment which breaks off halfway leaves the caller's set as
  // it was.
  TableSet read = tables;
  ByteReader tableReader(segment);
  while (!tableReader.AtEnd()) {
    const std::size_t start = tableReader.Position();
    const std::optional<u8> id = skipTable(tableReader);
    if (!id || !tableReader.Ok()) return false;
    read.Define(*id, segment.subspan(start, tableReader.Position() - start));
  }
  tables = read;
  return reader.Ok();
}

}  // namespace

bool WalkQuantTableSegment(ByteReader& reader, TableSet& tables) {
  return WalkTableSegment(reader, tables, [](ByteReader& table) -> std::optional<u8> {
    const u8 head = table.Big<u8>();
    const u8 precision = head >> 4, id = head & 15;
    if (precision > 1 || id > 3) return std::nullopt;
    // 64 steps of one byte, or of two when precision is 1.
    table.Skip(64 << precision);
    return id;
  });
}

bool WalkHuffmanTableSegment(ByteReader& reader, TableSet& tables) {
  return WalkTableSegment(reader, tables, [](ByteReader& table) -> std::optional<u8> {
    const u8 classAndId = table.Big<u8>();
    // Only the lowest bit of each half may be set: two classes with two tables each. The whole
    // byte serves as the id, which keeps tables of the same number but different class apart.
    if ((classAndId & ~0x11) != 0) return std::nullopt;
    const std::span<const u8> counts = table.Take(16);
    // The 16 counts tell how many codes there are of each length, and one symbol byte follows for
    // each code.
    table.Skip(std::accumulate(counts.begin(), counts.end(), std::size_t{0}));
    return classAndId;
  });
}

std::span<const u8> WalkFrameHeaderSegment(ByteReader& reader) {
  const std::size_t start = reader.Position();
  reader.Skip(2);
  const u8 precision = reader.Big<u8>();
  reader.Skip(4);
  const u8 components = reader.Big<u8>();
  if (precision != 8 || (components != 1 && components != 3)) return {};
  for (int i = 0; i < components; ++i) {
    reader.Skip(1);
    const u8 sampling = reader.Big<u8>();
    const u8 quantTable = reader.Big<u8>();
    const bool samplingAllowed =
        sampling == 0x11 || sampling == 0x12 || sampling == 0x21 || sampling == 0x22;
    // The sampling factors matter only between components, so a lone component may have any.
    if (quantTable > 3 || (components == 3 && !samplingAllowed)) return {};
  }
  reader.Seek(start);
  return reader.Take(8 + 3 * components);
}

std::span<const u8> WalkScanHeaderSegment(ByteReader& reader) {
  const std::size_t start = reader.Position();
  reader.Skip(2);
  const u8 components = reader.Big<u8>();
  reader.Skip(2 * components);
  const u8 spectralStart = reader.Big<u8>();
  const u8 spectralEnd = reader.Big<u8>();
  const u8 approximation = reader.Big<u8>();
  // Only a scan that holds all 64 coefficients at full precision passes; progressive scans do not.
  if (spectralStart != 0 || spectralEnd != 63 || approximation != 0) return {};
  reader.Seek(start);
  return reader.Take(6 + 2 * components);
}

}  // namespace jpeg
