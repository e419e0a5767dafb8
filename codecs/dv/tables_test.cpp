/*
 * Checks the constant tables: the scans for completeness, the run codes as a whole and by samples.
 */
#include "codecs/dv/tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "codecs/dv/code_table.h"

namespace dv {
namespace {

// A sorted scan equals 0 to 63 only if no index is missing or doubled.
TEST(DvTables, ScansVisitEveryCoefficientOnce) {
  Scan sorted, all;
  std::iota(all.begin(), all.end(), u8{0});
  for (const Scan& scan : kScan) {
    sorted = scan;
    std::ranges::sort(sorted);
    EXPECT_EQ(sorted, all);
  }
}

TEST(DvTables, CodesUseUpTheCodeSpace) {
  // Counts the 12-bit words that begin with a code: 1024 for a code of 2 bits, 1 for one of 12.
  // The two escapes are added on their own.
  const auto space = [](const Code& code) { return 1 << (12 - code.length); };
  int used = space(kZerosEscape) + space(kAmplitudeEscape);
  for (const Code& code : kCodes) used += space(code);
  EXPECT_EQ(used, 1 << 12) << "the Kraft sum of a complete code is 1";
}

TEST(DvTables, CodesAreTheStandardsOwn) {
  const auto find = [](int run, int amplitude) {
    for (const Code& code : kCodes)
      if (code.run == run && code.amplitude == amplitude) return code;
    return Code{};
  };
  // Lengths are compared too, since leading zeros don't show in the bits: 0b0111 equals 0b111.
  struct Case {
    int run, amplitude;
    u16 bits;
    u8 length;
  };
  for (const Case& c : {
           Case{0, 1, 0b00, 2},
           Case{0, 0, kEndOfBlock.bits, kEndOfBlock.length},
           Case{1, 1, 0b0111, 4},
           Case{0, 22, 0b111101111, 9},
           Case{1, 0, 0b11111001110, 11},
           Case{1, 17, 0b111110111111, 12},
       }) {
    EXPECT_EQ(find(c.run, c.amplitude).bits, c.bits) << c.run << "," << c.amplitude;
    EXPECT_EQ(find(c.run, c.amplitude).length, c.length) << c.run << "," << c.amplitude;
  }
}

}  // namespace
}  // namespace dv
