/*
 * Checks the codes that come out of code lists, on a small list and on the motion vector table.
 */
#include "codecs/macroblocks/code_lists.h"

#include <gtest/gtest.h>

#include "codecs/macroblocks/motion_vector_codes.h"

namespace macroblocks {
namespace {

TEST(CodeLists, EachEventGetsTheLargestFreeCodeOfItsLength) {
  // After 1001 the next code of 2 bits is 01, because 10 begins codes already given out. Event 2
  // is not listed and stays empty.
  constexpr auto codes = CodesOfEvents<6>({{2, {4}}, {4, {0, 5, 1}}, {2, {3}}});
  EXPECT_EQ(
      codes,
      (std::array<BitCode, 6>{{{0b1011, 4}, {0b1001, 4}, {}, {0b01, 2}, {0b11, 2}, {0b1010, 4}}}));
}

TEST(CodeLists, VectorCodesAreThoseOfTheStandardAndWrap) {
  for (const auto& [difference, code] : {std::pair<int, BitCode>{0, {1, 1}},
                                         {1, {0b010, 3}},
                                         {-1, {0b011, 3}},
                                         {-16, {0b11001, 11}},
                                         {31, {0b110, 13}},
                                         {-32, {0b101, 13}}})
    for (const int wrap : {-64, 0, 64}) EXPECT_EQ(VectorCode(difference + wrap), code);

  // A code of n bits covers 2^(13 - n) of the 8192 numbers of 13 bits; 5 of them stay free.
  int space = 0;
  for (const BitCode code : kVectorCodes) space += 8192 >> code.length;
  EXPECT_EQ(space, 8187);
}

}  // namespace
}  // namespace macroblocks
