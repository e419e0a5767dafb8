/*
 * Reads the codes of codes.h back through the tables of the reference decoder, so that a wrong
 * entry shows as another event. Addresses, vectors and patterns are looked up singly, coefficients
 * are parsed from bits.
 */
#include "codecs/h261/codes.h"

#include "codecs/h261/reference_codes_testing.h"
#include "codecs/macroblocks/read_back_testing.h"

namespace h261 {
namespace {

namespace standard = reference::h261;
using macroblocks::EventOf;
using macroblocks::ReadBack;

TEST(H261Codes, AddressesVectorsAndPatternsAreThoseOfTheStandard) {
  for (int distance = 1; distance <= 33; ++distance)
    EXPECT_EQ(EventOf(standard::kAddressCodes, AddressCode(distance)), distance);
  for (int difference = -16; difference <= 15; ++difference)
    EXPECT_EQ(EventOf(standard::kVectorCodes, VectorCode(difference)), difference);
  int space = 0;
  for (int pattern = 1; pattern < 64; ++pattern) {
    EXPECT_EQ(EventOf(standard::kPatternCodes, kPatternCodes[pattern]), pattern);
    // A code of n bits uses up 512 >> n of the 512 words of 9 bits, the longest length: 64 for the
    // one of 3 bits. All 63 codes leave two words free.
    space += 512 >> kPatternCodes[pattern].length;
  }
  EXPECT_EQ(space, 510);
}

TEST(H261Codes, EveryRunAndLevelIsReadBackAndEscapedOnlyWithoutACode) {
  int withCode = 0;
  const auto read = [&](reference::Bits& bits) -> standard::RunLevel {
    const standard::RunLevel event = standard::kCoefficientCodes.Read(bits);
    if (event == standard::kEscape) return {bits.Read(6), reference::ReadEscapedLevel(bits)};
    ++withCode;
    return {event.run, bits.Flag() ? -event.level : event.level};
  };
  for (int run = 0; run < 64; ++run)
    for (int magnitude = 1; magnitude <= 127; ++magnitude)
      for (const int level : {magnitude, -magnitude})
        ASSERT_EQ(ReadBack(CoefficientCode(run, level), read), (standard::RunLevel{run, level}));
  // Besides the end and the escape the table has 63 events, each met here with both signs.
  EXPECT_EQ(withCode, 2 * 63);
}

}  // namespace
}  // namespace h261
