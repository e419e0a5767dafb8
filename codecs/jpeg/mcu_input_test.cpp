/*
 * Feeds small synthetic pixel buffers to the routines that turn source pixels into MCU samples,
 * and checks single samples against worked-out values. The plain routines are tested first, for
 * each format's byte order and range, for the averaging of shared colours and for inverted gray.
 * They then serve as the reference for the AVX2 routines, which must give the same bytes.
 */
#include "codecs/jpeg/mcu_input.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <random>

#include "support/cpu.h"

namespace jpeg {
namespace {

constexpr Sampling kSamplings[] = {Sampling::k444, Sampling::k422, Sampling::k420};

TEST(McuInput, EveryFormatReadsBlackWhiteAndColour) {
  struct Case {
    SourceFormat format;
    std::array<u8, 4> pixels;  // one of 4 bytes, two of 2 or four of 1
    // Samples are doubled and centred: a full-range value v becomes 2v - 256, so 0 gives -256 and
    // 255 gives 254. Red has a luminance of 76, hence -104.
    int y, cb, cr;
  };
  for (const Case& c : {
           Case{SourceFormat::kArgb, {0, 0, 0, 0}, -256, 0, 0},
           Case{SourceFormat::kArgb, {255, 255, 255, 255}, 254, 0, 0},
           Case{SourceFormat::kArgb, {0, 255, 0, 0}, -104, -86, 255},
           Case{SourceFormat::kArgb, {0, 0, 0, 255}, -198, 255, -41},
           Case{SourceFormat::kYuvs, {16, 128, 16, 128}, -256, 0, 0},
           Case{SourceFormat::kYuvs, {235, 16, 235, 240}, 254, -256, 254},
           Case{SourceFormat::k2vuy, {16, 235, 240, 235}, 254, -256, 254},
           Case{SourceFormat::kYuvu, {0x80, 0x00, 0x80, 0x00}, 0, 0, 0},
           Case{SourceFormat::kYuvu, {0xFF, 0x80, 0xFF, 0x7F}, 254, -256, 254},
           Case{SourceFormat::kV408, {16, 235, 240, 0}, 254, -256, 254},
           Case{SourceFormat::kR408, {0, 219, 16, 240}, 254, -256, 254},
           Case{SourceFormat::kR408, {0, 255, 128, 128}, 300, 0, 0},
       })
    for (const Sampling sampling : kSamplings) {
      // Room for 16 rows of 64 bytes, which is 16 pixels across in the 4-byte formats, enough for
      // the largest MCU.
      std::array<u8, 16 * 64> pixels;
      for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = c.pixels[i % 4];
      McuSamples mcu{};
      PickPlainInputRoutine(c.format, sampling, false)(pixels.data(), 64, mcu);
      const std::string what =
          testing::PrintToString(int(c.format)) + " at " + testing::PrintToString(int(sampling));
      // At k420 this looks at the second luminance element, otherwise at the first. Each
      // chrominance row holds eight Cb samples followed by eight Cr samples, so columns 7 and 15
      // are the last of each.
      EXPECT_EQ(mcu.luminance[sampling == Sampling::k420].rows[7][7], c.y) << what;
      EXPECT_NEAR(mcu.chrominance.rows[7][7], c.cb, 1) << what;
      EXPECT_NEAR(mcu.chrominance.rows[7][15], c.cr, 1) << what;
    }
}

// Halves round up. Two units of 4 bytes lie side by side, two rows below each other.
TEST(McuInput, PixelsThatShareAColourGetItsMean) {
  struct Case {
    SourceFormat format;
    Sampling sampling;
    std::array<u8, 8> upper, lower;
    int cb;
  };
  // Neighbours differ by one step of blue or Cb. Blue 0 and 1 have the mean 0.5, which must come
  // out as 1.
  constexpr std::array<u8, 8> kArgb{0, 0, 0, 0, 0, 0, 0, 1},
      kV408{130, 16, 128, 0, 131, 16, 128, 0};
  // Here the difference lies between rows, as each row already shares its Cb. Read as signed bytes
  // for kYuvu, 130 and 131 are -126 and -125; their doubled mean is -251, written below as 2 + 3 -
  // 256.
  constexpr std::array<u8, 8> kYuvs130{16, 130, 16, 128, 16, 130, 16, 128},
      kYuvs131{16, 131, 16, 128, 16, 131, 16, 128};
  for (const Case& c : {
           Case{SourceFormat::kArgb, Sampling::k422, kArgb, kArgb, 1},
           Case{SourceFormat::kArgb, Sampling::k420, kArgb, kArgb, 1},
           Case{SourceFormat::kV408, Sampling::k422, kV408, kV408, 6},
           Case{SourceFormat::kV408, Sampling::k420, kV408, kV408, 6},
           Case{SourceFormat::kYuvs, Sampling::k420, kYuvs130, kYuvs131, 6},
           Case{SourceFormat::kYuvu, Sampling::k420, kYuvs130, kYuvs131, 2 + 3 - 256},
       }) {
    std::array<u8, 16 * 64> pixels;
    for (std::size_t i = 0; i < pixels.size(); ++i)
      pixels[i] = (i / 64 % 2 ? c.lower : c.upper)[i % 8];
    McuSamples mcu{};
    PickPlainInputRoutine(c.format, c.sampling, false)(pixels.data(), 64, mcu);
    EXPECT_EQ(mcu.chrominance.rows[7][7], c.cb) << int(c.format) << " at " << int(c.sampling);
  }
}

TEST(McuInput, GrayIndexZeroIsWhite) {
  // The scale runs backwards: index i gives 2(255 - i) - 256, so 127 lands on 0.
  std::array<u8, 64> pixels{0, 127, 255};
  McuSamples mcu{};
  PickPlainInputRoutine(SourceFormat::kGray, Sampling::k444, true)(pixels.data(), 8, mcu);
  EXPECT_EQ(mcu.luminance[0].rows[0][0], 254);
  EXPECT_EQ(mcu.luminance[0].rows[0][1], 0);
  EXPECT_EQ(mcu.luminance[0].rows[0][2], -256);
}

TEST(McuInput, VectorFormEqualsPlainForm) {
  // Without AVX2 the vector routine can't run at all.
  if (CpuLevel() < Cpu::kAvx2) GTEST_SKIP();
  std::mt19937 random(3);
  for (const Sampling sampling : kSamplings)
    for (const bool gray : {false, true}) {
      if (gray && sampling != Sampling::k444) continue;
      const InputRoutine plain = PickPlainInputRoutine(SourceFormat::kArgb, sampling, gray);
      const InputRoutine vector = PickAvx2InputRoutine(SourceFormat::kArgb, sampling, gray);
      for (int round = 0; round < 2000; ++round) {
        std::array<u8, 16 * 64> pixels;
        // Every fourth round uses only the bytes 0 and 255, to reach the extremes of the
        // arithmetic that evenly spread bytes seldom hit.
        for (u8& byte : pixels) byte = static_cast<u8>(round % 4 ? random() : random() % 2 * 255);
        // Both start zeroed because memcmp looks at the whole struct, including samples that a
        // routine may leave alone.
        McuSamples expected{}, actual{};
        plain(pixels.data(), 64, expected);
        vector(pixels.data(), 64, actual);
        ASSERT_EQ(0, std::memcmp(&expected, &actual, sizeof expected))
            << int(sampling) << ", round " << round;
      }
    }
}

}  // namespace
}  // namespace jpeg
