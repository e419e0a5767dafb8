/*
 * Reads the encoder's codes back through the tables of the reference decoder, so that an error in
 * one list shows as a mismatch with the other. Types, patterns and vectors are looked up directly,
 * coefficients are parsed bit by bit.
 */
#include "codecs/h263/codes.h"

#include "codecs/h263/reference_codes_testing.h"
#include "codecs/macroblocks/read_back_testing.h"

namespace h263 {
namespace {

namespace standard = reference::h263;
using macroblocks::EventOf;

TEST(H263Codes, TypesPatternsAndVectorsAreThoseOfTheStandard) {
  for (const int type : {0, 1, 3, 4})
    for (int chroma = 0; chroma < 4; ++chroma) {
      const auto check = [&](const auto& table, const auto& codes) {
        const standard::TypeAndChroma read = EventOf(table, codes[type * kEventsOfType + chroma]);
        EXPECT_EQ(std::pair(read.type, read.chromaPattern), std::pair(type, chroma));
      };
      check(standard::kPredictedTypeCodes, kInterPictureTypeCodes);
      // Intra pictures have codes for types 3 and 4 only.
      if (type >= 3) check(standard::kIntraTypeCodes, kIntraPictureTypeCodes);
    }
  for (int pattern = 0; pattern < 16; ++pattern)
    EXPECT_EQ(EventOf(standard::kLumaPatternCodes, kLumaPatternCodes[pattern]), pattern);
  for (int difference = -32; difference <= 31; ++difference)
    EXPECT_EQ(EventOf(standard::kVectorCodes, macroblocks::VectorCode(difference)), difference);
}

TEST(H263Codes, EveryEventIsReadBackAndEscapedOnlyWithoutACode) {
  int withCode = 0;
  // Reads one event, either behind an escape with its fields in full or from the table with a sign
  // bit, and counts the latter.
  const auto read = [&](reference::Bits& bits) -> std::array<int, 3> {
    const auto [last, run, level] = standard::kCoefficientCodes.Read(bits);
    if (level == standard::kEscape.level)
      return {bits.Read(1), bits.Read(6), reference::ReadEscapedLevel(bits)};
    ++withCode;
    return {last, run, bits.Flag() ? -level : level};
  };
  for (const int last : {0, 1})
    for (int run = 0; run < 64; ++run)
      for (int magnitude = 1; magnitude <= 127; ++magnitude)
        for (const int level : {magnitude, -magnitude})
          ASSERT_EQ(macroblocks::ReadBack(CoefficientCode(last, run, level), read),
                    (std::array{last, run, level}));
  // The table has 102 events, each met with both signs. An escape used in place of an existing
  // code would lower the count.
  EXPECT_EQ(withCode, 2 * 102);
}

}  // namespace
}  // namespace h263
