/*
 * Holds the code tables, the codebooks and the codebook searches to fixed results. The tables are
 * checked by checksum, by single codes and by the code space that they fill. The vectorized
 * searches run against PlainFindNearest on random data and have to agree with it in index and
 * error alike.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <random>

#include "codecs/svq1/code_tables.h"
#include "codecs/svq1/codebook_search.h"
#include "codecs/svq1/codebook_vectors.h"
#include "codecs/svq1/frame_syntax.h"
#include "support/cpu.h"

namespace svq1 {
namespace {

u32 Crc32(const auto& table) {
  // Hashes the bytes as they lie in memory, so a new layout of BitCode alters the result even
  // where the codes stay the same.
  return crc32(0, reinterpret_cast<const Bytef*>(table.data()), sizeof table);
}

// If this fails, movies that were stored can no longer be decoded.
TEST(Svq1Tables, AreTheFormat) {
  // 2 codings of 6 stages of 16 vectors, with 8 + 16 + 32 + 64 samples over the levels: 2 * 6 * 16
  // * 120 = 23040.
  EXPECT_EQ(kCodebookVectors.size(), 23040u);
  EXPECT_EQ(Crc32(kCodebookVectors), 0x9FCC5A79u);
  EXPECT_EQ(Crc32(kIntraMeanCodes), 0xBFAAD732u);
  EXPECT_EQ(Crc32(kInterMeanCodes), 0x84A123F3u);
}

TEST(Svq1Tables, MeansHaveTheirKnownCodesAndLeaveNoneFree) {
  const std::tuple<Coding, int, BitCode> known[] = {
      {kIntraCoding, 25, {0b1111, 4}},     {kIntraCoding, 26, {0b1110, 4}},
      {kIntraCoding, 0, {0b110111, 6}},    {kIntraCoding, 27, {0b110100, 6}},
      {kIntraCoding, 148, {0b110101, 6}},  {kIntraCoding, 149, {0b110110, 6}},
      {kIntraCoding, 255, {0b1100111, 7}}, {kIntraCoding, 127, {0b1100101, 7}},
      {kIntraCoding, 249, {0, 20}},        {kInterCoding, 0, {0b1, 1}},
      {kInterCoding, 1, {0b011, 3}},       {kInterCoding, -1, {0b0101, 4}},
      {kInterCoding, -2, {0b01000, 5}},    {kInterCoding, -3, {0b01001, 5}},
      {kInterCoding, 2, {0b00111, 5}},     {kInterCoding, 3, {0b00110, 5}},
      {kInterCoding, -256, {0, 22}}};
  for (const auto& [coding, mean, code] : known) EXPECT_EQ(MeanCode(coding, mean), code) << mean;
  for (const auto table : {std::span<const BitCode>(kIntraMeanCodes), {kInterMeanCodes}}) {
    u64 space = 0;
    // A code of n bits takes 2^(32 - n) of the 2^32 words; the single bit for an inter mean of 0
    // takes half of them. A prefix code without gaps adds up to exactly 2^32.
    for (const BitCode code : table) space += u64{1} << (32 - code.length);
    EXPECT_EQ(space, u64{1} << 32);
  }
}

TEST(Svq1Tables, TheChecksumHasItsCheckValue) {
  const u8 digits[] = {'1', '2', '3', '4', '5', '6', '7', '8', '9'};
  EXPECT_EQ(Crc(digits), 0x31C3);
}

template <int Size, auto FindNearest>
void ExpectExactSearch() {
  std::mt19937 random(Size);
  std::array<u8, kVectorsInStage * Size> stage{};
  std::array<u8, Size> residual;
  residual.fill(200);
  // The vectors are all equally far off here, so the first has to win. At 64 samples the error is
  // 200 * 64 = 12800, far more than a byte holds.
  EXPECT_EQ(FindNearest(residual.data(), stage.data()), (Match{0, 200 * Size}));
  for (int round = 0; round < 200; ++round) {
    const u32 spread = round % 2 ? 256 : 2;  // the small one makes ties
    std::ranges::generate(stage, [&] { return random() % spread; });
    std::ranges::generate(residual, [&] { return random() % spread; });
    ASSERT_EQ(FindNearest(residual.data(), stage.data()),
              PlainFindNearest<Size>(residual.data(), stage.data()));
  }
}

template <int Size>
void ExpectExactSearches() {
  ExpectExactSearch<Size, FindNearestSse2<Size>>();
  // AVX2 instructions would fault on a processor without them, so there the SSE2 search alone is
  // tested.
  if (CpuLevel() >= Cpu::kAvx2) ExpectExactSearch<Size, FindNearestAvx2<Size>>();
}

TEST(Svq1CodebookSearch, FindsTheFirstOfTheNearestWithItsExactError) {
  ExpectExactSearches<8>();
  ExpectExactSearches<16>();
  ExpectExactSearches<32>();
  ExpectExactSearches<64>();
}

}  // namespace
}  // namespace svq1
