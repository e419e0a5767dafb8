/*
 * Checks both encoders in two ways. One test compares them for all 65,536 samples with slow
 * versions that look for the highest bit in a loop, both with plain code and with AVX2. The other
 * compares them with fixed codes, which would also catch a mistake shared by the encoder and its
 * slow version.
 */
#include "codecs/audio/g711.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/byte_order.h"
#include "support/cpu.h"

namespace audio {
namespace {

// The codes as the standard describes them, one bit position at a time.
u8 ALawByTheBook(i32 sample) {
  // The magnitude 32768 would need a segment beyond the last, so it gets the code of -32767.
  if (sample == -32768) return 0x2A;
  const i32 magnitude = std::abs(sample);
  i32 top = 7;
  while (magnitude >> (top + 1)) ++top;
  // For 1000 the top bit is 9: segment 2 and low bits 1000 >> 5 & 15 = 15 make 0x2F, and 0x2F ^
  // 0xD5 = 0xFA.
  const i32 code =
      magnitude < 256 ? magnitude >> 4 : (top - 7) << 4 | (magnitude >> (top - 4) & 15);
  return static_cast<u8>((sample < 0 ? 0x80 : 0) | code) ^ 0xD5;
}

u8 MuLawByTheBook(i32 sample) {
  // The limit keeps the sum at 32635 + 132 = 32767 at most, and so the exponent at 7.
  const i32 magnitude = std::min(std::abs(sample), 32635) + 132;
  i32 exponent = 0;
  while (magnitude >> (exponent + 8)) ++exponent;
  // For 1000 the magnitude is 1132: exponent 3 and low bits 1 make 0x31, inverted 0xCE.
  const u8 code = ~static_cast<u8>((sample < 0 ? 0x80 : 0) | exponent << 4 |
                                   (magnitude >> (exponent + 3) & 15));
  return code == 0 ? 2 : code;
}

TEST(G711, CodesEverySample) {
  std::vector<u8> pcm(2 * 65536), codes(65536);
  // Sample i - 32768 stands at index i, so the codes run from the lowest sample to the highest.
  for (i32 i = 0; i < 65536; ++i) StoreLittle(&pcm[2 * i], static_cast<i16>(i - 32768));
  for (const Cpu level : {Cpu::kPlain, Cpu::kAvx2}) {
    const auto limit = LimitCpu(level);
    EncodeALaw(pcm, codes);
    for (i32 i = 0; i < 65536; ++i) ASSERT_EQ(codes[i], ALawByTheBook(i - 32768)) << i - 32768;
    EncodeMuLaw(pcm, codes);
    for (i32 i = 0; i < 65536; ++i) ASSERT_EQ(codes[i], MuLawByTheBook(i - 32768)) << i - 32768;
  }
}

TEST(G711, KnownCodes) {
  const struct {
    i16 sample;
    u8 aLaw, muLaw;
  } cases[] = {{0, 0xD5, 0xFF},     {-1, 0x55, 0x7F},    {16, 0xD4, 0xFD},
               {255, 0xDA, 0xE7},   {256, 0xC5, 0xE7},   {1000, 0xFA, 0xCE},
               {-1000, 0x7A, 0x4E}, {32767, 0xAA, 0x80}, {-32768, 0x2A, 0x02}};
  for (const auto& c : cases) {
    u8 pcm[2], code;
    StoreLittle(pcm, c.sample);
    EncodeALaw(pcm, {&code, 1});
    EXPECT_EQ(code, c.aLaw) << c.sample;
    EncodeMuLaw(pcm, {&code, 1});
    EXPECT_EQ(code, c.muLaw) << c.sample;
  }
}

}  // namespace
}  // namespace audio
