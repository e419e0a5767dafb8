/*
 * Feeds hand-made quantisation segments to WalkQuantTableSegment, first to see that tables from
 * several segments merge into one, then that a broken segment leaves the set empty. QuantTable and
 * Segment build the bytes, with a length field that counts itself.
 */
#include "codecs/jpeg/field_segments.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using namespace jpeg;
using Bytes = std::vector<u8>;

// A table whose 64 steps are all the same.
Bytes QuantTable(u8 id, u8 step) {
  Bytes table(65, step);
  table[0] = id;
  return table;
}

Bytes Segment(std::initializer_list<Bytes> tables) {
  Bytes segment(2);
  for (const Bytes& table : tables) segment.insert(segment.end(), table.begin(), table.end());
  StoreBig(segment.data(), static_cast<u16>(segment.size()));
  return segment;
}

TEST(FieldSegments, MergesTablesAndKeepsTheLastOfEachId) {
  Bytes wide(1 + 2 * 64, 12);  // steps of 16 bits
  // Head 0x13 means precision 1 and id 3, so 128 bytes of steps have to follow.
  wide[0] = 0x13;
  const Bytes segments[] = {Segment({QuantTable(0, 10), QuantTable(1, 11)}), Segment({wide}),
                            Segment({QuantTable(1, 13)})};
  TableSet tables;
  for (const Bytes& segment : segments) {
    ByteReader reader(segment);
    EXPECT_TRUE(WalkQuantTableSegment(reader, tables));
    EXPECT_TRUE(reader.AtEnd());
  }
  // Table 1 has the steps of the last segment but stays in its old place, ahead of table 3.
  const Bytes expected = Segment({QuantTable(0, 10), QuantTable(1, 13), wide});
  Bytes merged(expected.size());
  ByteWriter writer(merged);
  tables.WriteSegment(writer);
  EXPECT_EQ(merged, expected);
}

TEST(FieldSegments, TakesNoTableFromABrokenSegment) {
  const Bytes cutTable(40);
  // An id above 3 behind a good table, a table with 39 of its 64 steps, and a length below 2.
  for (const Bytes& segment : {Segment({QuantTable(0, 1), QuantTable(4, 1)}),
                               Segment({QuantTable(0, 1), cutTable}), Bytes{0, 1}}) {
    TableSet tables;
    ByteReader reader(segment);
    EXPECT_FALSE(WalkQuantTableSegment(reader, tables));
    EXPECT_TRUE(tables.Empty());
    EXPECT_TRUE(reader.Ok()) << "the segment itself lies inside the data";
  }
}

}  // namespace
