/*
 * Checks the stored form of a settings chain byte by byte: what Flat writes, what the constructor
 * reads in either byte order, and what it keeps or leaves out when records are unknown, broken or
 * repeated. Expected bytes are built from hex text with FromHex, and kExample is shared by the
 * tests of writing, reading and cutting short.
 */
#include "settings/settings_chain.h"

#include <gtest/gtest.h>

#include "support/byte_order.h"

using settings::SettingsChain;
using settings::SptlRecord;

namespace {

// Pairs of lower-case digits make the bytes; blanks may stand anywhere, as only digits are
// counted.
std::vector<u8> FromHex(std::string_view text) {
  std::vector<u8> bytes;
  int digits = 0;
  for (const char c : text) {
    if (c == ' ') continue;
    if (digits++ % 2 == 0) bytes.push_back(0);
    bytes.back() = static_cast<u8>(bytes.back() << 4 | (c <= '9' ? c - '0' : c - 'a' + 10));
  }
  return bytes;
}

template <class T>
void Append(std::vector<u8>& bytes, T value) {
  bytes.resize(bytes.size() + sizeof value);
  StoreLittle(&bytes[bytes.size() - sizeof value], value);
}

// The records start at 0, 22, 42 and 53. The codec number 44332211 and the type of 'ends' are in
// native order.
const std::vector<u8> kExample = FromHex(
    "00000016 7370746c 6a706567 44332211 0020 00000200"
    "00000014 7470726c 00000200 000c0000 00000078"
    "0000000b 63646563 aabbcc"
    "0000000a 73646e65 0102"
    "00000000");

}  // namespace

TEST(SettingsChain, StoresEverySettingInItsForm) {
  SettingsChain chain;
  EXPECT_EQ(chain.Flat(), std::vector<u8>(4));

  chain.Write('sptl', SptlRecord{'jpeg', 0x11223344, 32, 512});
  chain.Write('tprl', settings::TprlRecord{512, 12 << 16, 120});
  chain.Set('cdec', FromHex("aabbcc"));
  chain.Set('ends', FromHex("0102"));
  EXPECT_EQ(chain.Flat(), kExample);
}

TEST(SettingsChain, ReadsItsStoredFormAndItsNativeOne) {
  std::vector<u8> native;
  // 8 bytes of header and 14 of SptlRecord.
  Append(native, 22u);
  Append<u32>(native, 'sptl');
  Append<u32>(native, 'jpeg');
  Append(native, 0x11223344u);
  Append<u16>(native, 32);
  Append(native, 512u);

  for (const std::vector<u8>& bytes : {kExample, native})
    EXPECT_EQ(SettingsChain(bytes).Read<SptlRecord>('sptl'),
              (SptlRecord{'jpeg', 0x11223344, 32, 512}));
  EXPECT_EQ(SettingsChain(kExample).Flat(), kExample);
}

TEST(SettingsChain, KeepsWhatItDoesNotKnow) {
  const std::vector<u8> flat = FromHex(
      "0000000c 61626364 01020304"
      "00000018 636c7574 00000021 8000 0000 0000 1122 3344 5566"
      "00000000");
  EXPECT_EQ(SettingsChain(flat).Flat(), flat);
}

TEST(SettingsChain, ALongFirstRecordComesBackInItsOwnOrder) {
  SettingsChain chain;
  // With its header the record has the size 0x00010000, which reads as 256 in the other order, so
  // it fits the bytes both ways.
  chain.Set('cdec', std::vector<u8>(0x10000 - 8, 7));
  EXPECT_EQ(SettingsChain(chain.Flat()).Flat(), chain.Flat());
}

TEST(SettingsChain, EndsAtTheFirstRecordThatDoesNotFit) {
  // The first three are less than a header, 100 is more than the 45 bytes left, and the last two
  // could overflow a 32-bit sum with the offset.
  for (const u32 size : {0u, 1u, 7u, 100u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
    std::vector<u8> flat = kExample;
    StoreBig(&flat[22], size);
    const SettingsChain chain(flat);
    EXPECT_TRUE(chain.Find('sptl')) << size;
    EXPECT_FALSE(chain.Find('tprl') || chain.Find('cdec')) << size;
  }
}

TEST(SettingsChain, LeavesOutRecordsOfTheWrongSize) {
  // An 'sptl' with 4096 bytes of data instead of 14.
  std::vector<u8> flat = FromHex("00001008 7370746c");
  flat.resize(0x1008);
  for (const char* record : {
           "00000009 7470726c 00",                                   // 1 byte of 'tprl'
           "00000018 636c7574 00000000 0000 7fff 0000000000000000",  // 32768 colours in 8 bytes
           "0000000c 6d66726100000007",
       })
    std::ranges::copy(FromHex(record), std::back_inserter(flat));

  const SettingsChain chain(flat);
  EXPECT_FALSE(chain.Find('sptl') || chain.Find('tprl') || chain.Find('clut'));
  // A sound record after the bad ones is still read.
  EXPECT_EQ(chain.Read<u32>('mfra'), 7u);
}

TEST(SettingsChain, RemovesASettingForGood) {
  std::vector<u8> twice = FromHex("00000009 63646563 01 00000009 63646563 02");
  SettingsChain chain(twice);
  EXPECT_EQ(chain.Find('cdec')->front(), 1);
  // Both records go, else the second one, with 2, would now be found.
  chain.Remove('cdec');
  EXPECT_FALSE(chain.Find('cdec'));
}
