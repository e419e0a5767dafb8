/*
 * Holds the integer transform against a floating-point DCT worked out from its definition, then
 * checks the limit on large values, and last that the vector form gives exactly what the plain
 * form does. The random generators have fixed seeds, so a failing round comes back on the next
 * run.
 */
#include "codecs/jpeg/forward_dct.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <numbers>
#include <random>

#include "codecs/jpeg/standard_tables.h"
#include "support/cpu.h"

namespace jpeg {
namespace {

// The largest samples that any source makes, where 16 bits come closest to overflow, then noise.
BlockPair MakeSamples(std::mt19937& random, bool extreme) {
  // The noise runs from -256 to 255. The generator's numbers are unsigned, so the remainder
  // becomes an int before 256 is taken off.
  BlockPair samples;
  for (auto& row : samples.rows)
    for (i16& sample : row)
      sample = static_cast<i16>(extreme ? (random() % 2 ? 300 : -300)
                                        : static_cast<int>(random() % 512) - 256);
  return samples;
}

// The coefficient at zigzag position k as ISO/IEC 10918-1 defines it.
f64 TrueCoefficient(const BlockPair& samples, int left, int k) {
  // The table gives row x 8 + column, so v is the vertical frequency and u the horizontal one.
  const int v = kZigzag[k] / 8, u = kZigzag[k] % 8;
  f64 sum = 0;
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x)
      sum += samples.rows[y][left + x] / 2.0 * std::cos((2 * x + 1) * u * std::numbers::pi / 16) *
             std::cos((2 * y + 1) * v * std::numbers::pi / 16);
  // Frequency 0 weighs 1 / sqrt(2) in each direction. The halving in the sum undoes the doubling
  // of the samples.
  return sum / 4 * (u == 0 ? std::numbers::sqrt2 / 2 : 1) * (v == 0 ? std::numbers::sqrt2 / 2 : 1);
}

TEST(Transform, GivesTheTrueCoefficientDividedByTheStep) {
  std::mt19937 random(1);
  for (const u32 quality : {0, 512, 1024}) {
    const QuantTable steps = BuildQuantTables(QualityToQuantDivisor(quality))[0];
    const QuantMultipliers quantiser = ScaleQuantTablesForFdct(steps);
    for (int round = 0; round < 20; ++round) {
      const BlockPair samples = MakeSamples(random, round == 0);
      QuantisedBlock blocks[2];
      TransformPlain(samples, quantiser, blocks);
      // Rounding to a whole step accounts for up to 0.5 of the tolerance; the rest is room for the
      // errors of the fixed-point arithmetic.
      for (int side = 0; side < 2; ++side)
        for (int k = 0; k < 64; ++k)
          ASSERT_NEAR(blocks[side].coefficients[k],
                      TrueCoefficient(samples, 8 * side, k) / steps[kZigzag[k]], 1.5)
              << "quality " << quality << ", coefficient " << k;
    }
  }
}

TEST(Transform, HoldsValuesToWhatHuffmanCodesReach) {
  // With steps of 1 the coefficient itself comes out: samples of -292 stand for -146, and 8 x -146
  // = -1168 lies beyond the limit of -1023.
  QuantTable steps;
  steps.fill(1);
  BlockPair samples;
  for (auto& row : samples.rows) std::fill(std::begin(row), std::end(row), i16{-292});
  QuantisedBlock blocks[2];
  TransformPlain(samples, ScaleQuantTablesForFdct(steps), blocks);
  EXPECT_EQ(blocks[0].coefficients[0], -1023);
  // A flat block has no other frequency, so bit 0 alone is set.
  EXPECT_EQ(blocks[0].nonZero, 1u);
}

TEST(Transform, VectorFormEqualsPlainForm) {
  // TransformAvx2 cannot run on a processor without those instructions.
  if (CpuLevel() < Cpu::kAvx2) GTEST_SKIP();
  std::mt19937 random(2);
  for (int round = 0; round < 3000; ++round) {
    QuantTable steps;
    // Steps of 1 throughout give the largest values, the wider ranges mix small and large
    // multipliers. As 3 and 5 share no factor, the extreme samples of each fifth round meet all
    // three ranges.
    const int largest = round % 3 == 0 ? 1 : round % 3 == 1 ? 20 : 255;
    for (u8& step : steps) step = static_cast<u8>(1 + random() % largest);
    const QuantMultipliers quantiser = ScaleQuantTablesForFdct(steps);
    const BlockPair samples = MakeSamples(random, round % 5 == 0);
    QuantisedBlock plain[2], vector[2];
    TransformPlain(samples, quantiser, plain);
    TransformAvx2(samples, quantiser, vector);
    for (int side = 0; side < 2; ++side) {
      // 128 bytes are the 64 coefficients of two bytes each. Equality is exact here, so that the
      // choice of routine does not change the result.
      ASSERT_EQ(0, std::memcmp(plain[side].coefficients, vector[side].coefficients, 128)) << round;
      ASSERT_EQ(plain[side].nonZero, vector[side].nonZero) << round;
    }
  }
}

}  // namespace
}  // namespace jpeg
