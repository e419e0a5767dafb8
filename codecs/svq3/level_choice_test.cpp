/*
 * Checks the choice of levels against a slow reference. ChoosePlainly tries all eight ways of
 * settling up to three doubtful levels, and the first test expects the same coefficients from the
 * quantisers on random blocks. The second test checks what the levels of an inter block are worth,
 * by their size and the zeros before them.
 */
#include "codecs/svq3/level_choice.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/svq3/level_tables.h"

namespace svq3 {
namespace {

// Tries each combination of the doubtful levels on its own.
void ChoosePlainly(const Coefficients& given, std::span<const u8> scan, const LevelCodes& codes,
                   int weight, Quantiser quantiser, Coefficients& chosen) {
  int bestCost = 0;
  for (int combination = 0; combination < 8; ++combination) {
    Coefficients tried = chosen;
    int cost = 0, run = 0, doubts = 0;
    for (const u8 place : scan) {
      const int exact = std::abs(given[place]) * kQuantiserScales[quantiser.number];
      int level = exact >> 20;
      // A level is in doubt when its fraction is about 0.55 or more: 1.6 may become 1 or 2. After
      // three doubts the rest are simply rounded, up from 2/3 in key pictures and from 5/6 in
      // others.
      if (doubts == 3)
        level = (exact + (quantiser.inKeyPicture ? 349525 : 174762)) >> 20;
      else if ((exact + 471859) >> 20 != level)
        level += combination >> doubts++ & 1;
      tried[place] = (given[place] < 0 ? -level : level) * kLevelScales[quantiser.number];
      // Besides the bits this counts the squared error less its constant part, so no levels cost
      // 0. Level 1 for an exact 1.5 gives (64 - 192) * 1 = -128, times the weight.
      if (level != 0)
        cost += 64 * CodeLength(codes.Number(run, std::min(level, 16))) +
                (64 * level - (exact >> 13)) * level * weight;
      run = level != 0 ? 0 : run + 1;
    }
    if (cost < bestCost || (combination == 0 && cost == 0)) bestCost = cost, chosen = tried;
  }
}

TEST(Svq3Levels, AreTheCheapestOfAllCombinations) {
  std::mt19937 random(1);
  for (int round = 0; round < 6000; ++round) {
    const bool intra = round % 3 != 0;
    const Quantiser quantiser{static_cast<int>(random() % 32), round % 3 == 2};
    const int range = 1 + static_cast<int>(random() % (2u << random() % 8));
    Coefficients given;
    for (i32& sample : given) sample = static_cast<int>(random() % (2 * range)) - range;
    given = Transform(given);

    Coefficients expected{}, block = given;
    if (intra && quantiser.number < 24)
      for (const auto& scan : {kFirstHalfScan, kSecondHalfScan})
        ChoosePlainly(given, scan, kHalfBlockCodes, 14, quantiser, expected);
    else
      ChoosePlainly(given, kZigzagScan, kBlockCodes, 12, quantiser, expected);
    CodeList codes;
    int worth = 0;
    ASSERT_EQ(intra ? QuantiseIntraBlock(block, quantiser, codes)
                    : QuantiseInterBlock(block, quantiser, codes, worth),
              expected != Coefficients{});
    ASSERT_EQ(block, expected) << round;
  }
}

TEST(Svq3Levels, InterBlocksAreWorthLessTheMoreScatteredTheirLevelsAre) {
  constexpr int kLevel = 2300;  // 1.36 at quantiser 0
  // In zigzag order place 2 follows five zeros and place 3 six, hence 1 and 0. Twice kLevel is
  // 2.72, worth 9 as level 2 or 3.
  for (const auto& [given, expected] : {std::pair{Coefficients{kLevel, -kLevel}, 6},
                                        {{0, kLevel}, 2},
                                        {{0, 0, kLevel}, 1},
                                        {{0, 0, 0, kLevel}, 0},
                                        {{0, 0, 0, 2 * kLevel}, 9}}) {
    Coefficients block = given;
    CodeList codes;
    int worth = 0;
    EXPECT_TRUE(QuantiseInterBlock(block, {0}, codes, worth));
    EXPECT_EQ(worth, expected);
  }
}

}  // namespace
}  // namespace svq3
