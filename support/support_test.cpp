/*
 * Tests the readers and writers of bytes, bits and atoms, mostly at the end of their buffers, and
 * the arithmetic of MultiplyDivide at the limits of 64 bits.
 */
#include <gtest/gtest.h>

#include <array>

#include "support/atoms.h"
#include "support/bit_writer.h"
#include "support/byte_writer.h"
#include "support/numbers.h"

TEST(ByteReader, FailsForGoodAtTheFirstReadThatDoesNotFit) {
  const std::array<u8, 5> bytes{1, 2, 3, 4, 5};
  ByteReader reader(bytes);
  EXPECT_EQ(reader.Big<u32>(), 0x01020304u);
  // Four of the five bytes are read, so two no longer fit.
  EXPECT_EQ(reader.Little<u16>(), 0);
  EXPECT_FALSE(reader.Ok());
  EXPECT_EQ(reader.Big<u8>(), 0) << "a byte remains, but the record that held it is broken";
}

TEST(ByteWriter, NeverWritesHalfAValue) {
  std::array<u8, 5> bytes{};
  ByteWriter writer(bytes);
  writer.Big<u32>(0x01020304);
  writer.Big<u16>(0x0506);
  EXPECT_FALSE(writer.Ok());
  // The fifth byte had room for half of the second value, but stays 0.
  EXPECT_EQ(bytes, (std::array<u8, 5>{1, 2, 3, 4, 0}));
}

TEST(BitWriter, WritesTheTopBitFirstAndStopsAtTheEnd) {
  std::array<u8, 2> bytes{};
  BitWriter writer(bytes);
  writer.Put(0b101, 3);
  // Only the lowest 6 bits count. After 101, five of them fill the first byte and the sixth starts
  // the second, which AlignToByte fills up with zeros.
  writer.Put(0xFFFFFFFF, 6);
  writer.AlignToByte();
  EXPECT_EQ(bytes, (std::array<u8, 2>{0b10111111, 0b10000000}));
  EXPECT_TRUE(writer.Ok());
  writer.Put(1, 8);
  EXPECT_FALSE(writer.Ok());
}

TEST(BitWriter, WritesTheSameFarFromTheEndAndNearItAndCountsWhatIsDropped) {
  // The digits are A, then twice FF 00 12345678, then FF00 and a zero from the alignment: 4 + 2 x
  // 48 + 16 = 116 bits, which become 120.
  const std::array<u8, 15> all{0xAF, 0xF0, 0x01, 0x23, 0x45, 0x67, 0x8F, 0xF0,
                               0x01, 0x23, 0x45, 0x67, 0x8F, 0xF0, 0x00};
  // The sizes run from no room at all to 8 bytes more than the 15 needed.
  for (std::size_t size = 0; size < 24; ++size) {
    // Filled with 0x55, so that a zero byte which was counted but not written shows.
    std::vector<u8> bytes(size, 0x55);
    BitWriter writer(bytes);
    writer.Put(0xA, 4);
    for (int i = 0; i < 2; ++i) {
      writer.Put(BitCode{0xFF, 8}.Then({0, 8}));
      // A code of no bits must leave the position as it is.
      writer.Put(1, 0);
      writer.Put(0x12345678, 32);
    }
    writer.Put(0xFF00, 16);
    writer.AlignToByte();
    EXPECT_EQ(writer.BitPosition(), 120u);
    EXPECT_EQ(writer.Ok(), size >= all.size());
    EXPECT_TRUE(
        std::ranges::equal(writer.Written(), std::span(all).first(std::min(size, all.size()))))
        << size;
  }
}

TEST(Atoms, BuiltAtomsAreWalkedAndDamagedSizesEndTheWalk) {
  AtomBuilder builder;
  const std::array<u8, 3> data{7, 8, 9};
  builder.Open('wave');
  builder.Add('frma', data);
  builder.Close();
  std::vector<u8> bytes = builder.Bytes();

  AtomWalker outer(bytes);
  const auto wave = outer.Next();
  ASSERT_TRUE(wave && wave->type == 'wave');
  const auto inner = AtomWalker(wave->data).Next();
  ASSERT_TRUE(inner && inner->type == 'frma');
  EXPECT_EQ(std::vector<u8>(inner->data.begin(), inner->data.end()), std::vector<u8>({7, 8, 9}));
  EXPECT_FALSE(outer.Next());
  EXPECT_FALSE(outer.Damaged());

  // The whole is 19 bytes: two headers of 8 and 3 of data. 0 and 7 are less than a header, and 20
  // is one byte too many.
  for (const u32 size : {0u, 7u, 20u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
    StoreBig(bytes.data(), size);
    AtomWalker walker(bytes);
    EXPECT_FALSE(walker.Next()) << size;
    EXPECT_TRUE(walker.Damaged()) << size;
  }
}

TEST(MultiplyDivide, KeepsTheWholeProduct) {
  struct Case {
    i64 a, b, divisor, expected;
  };
  constexpr i64 most = std::numeric_limits<i64>::max(), least = std::numeric_limits<i64>::min();
  // 21 / 2 gives 10 and -21 / 2 gives -10, both cut toward zero. The product of the long
  // hexadecimal numbers is about 2^116, and least x -1 is 2^63, one more than fits.
  for (const Case& c : {
           Case{7, 3, 2, 10},
           Case{-7, 3, 2, -10},
           Case{most, most, most, most},
           Case{most, 10, 20, most / 2},
           Case{least, 1, 1, least},
           Case{least, -1, 1, most},
           Case{0x123456789ABCDEF, 0xFEDCBA987654321, 0x1000000000000000, 0x121FA00AD77D742},
           Case{5, 1, 0, 5},
           Case{most, 2, 1, most},
       })
    EXPECT_EQ(MultiplyDivide(c.a, c.b, c.divisor), c.expected) << c.a << " x " << c.b;
}
