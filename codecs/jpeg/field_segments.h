#pragma once

#include <array>
#include <optional>
#include <span>

#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace jpeg {

// The quantisation or the Huffman tables of a field. A field may spread them over several segments;
// here they are one, in which a later table takes the place of an earlier one of the same id.
class TableSet {
 public:
  void Define(u8 id, std::span<const u8> table);
  std::span<const u8> Find(u8 id) const;  // empty when there is none
  bool Empty() const { return count_ == 0; }

  // The length field and all tables, in the order in which their ids were first defined.
  void WriteSegment(ByteWriter& writer) const;

 private:
  struct Table {
    u8 id;
    std::span<const u8> bytes;  // begins with the byte that holds the id
  };
  std::array<Table, 4> tables_;
  std::size_t count_ = 0;
};

// These read one segment from its length field on. A segment that breaks the baseline rules makes
// them answer false or an empty span and adds no table; the reader fails when the segment does not
// end inside the data.
bool WalkQuantTableSegment(ByteReader& reader, TableSet& tables);
bool WalkHuffmanTableSegment(ByteReader& reader, TableSet& tables);
std::span<const u8> WalkFrameHeaderSegment(ByteReader& reader);
std::span<const u8> WalkScanHeaderSegment(ByteReader& reader);

// Where the two headers hold the number of their components, from the length field on.
constexpr std::size_t kFrameComponentCount = 7;
constexpr std::size_t kScanComponentCount = 2;

}  // namespace jpeg
