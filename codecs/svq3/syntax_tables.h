#pragma once

#include <algorithm>
#include <array>
#include <utility>

#include "support/types.h"

namespace svq3 {

// Widths and heights that the sequence header names by their place here. The format has the sixth
// upright.
inline constexpr std::array<std::pair<int, int>, 7> kNamedSizes{
    {{160, 120}, {128, 96}, {176, 144}, {352, 288}, {704, 576}, {1152, 1408}, {320, 240}}};

// The code number for the ranks of two blocks' modes.
inline constexpr u8 kRankPairNumbers[5][5] = {{0, 2, 3, 9, 10},
                                              {1, 4, 8, 11, 18},
                                              {5, 7, 12, 17, 19},
                                              {6, 13, 16, 20, 23},
                                              {14, 15, 21, 22, 24}};

using PatternNumbers = std::array<u8, 48>;

constexpr PatternNumbers NumbersOfPatterns(const std::array<u8, 48>& patterns) {
  PatternNumbers numbers{};
  for (u8 number = 0; const u8 pattern : patterns) numbers[pattern] = number++;
  return numbers;
}

// ITU-T H.264, Table 9-4.
inline constexpr PatternNumbers kIntraPatternNumbers =
    NumbersOfPatterns({47, 31, 15, 0,  23, 27, 29, 30, 7,  11, 13, 14, 39, 43, 45, 46,
                       16, 3,  5,  10, 12, 19, 21, 26, 28, 35, 37, 42, 44, 1,  2,  4,
                       8,  17, 18, 20, 24, 6,  9,  22, 25, 32, 33, 34, 36, 40, 38, 41});
inline constexpr PatternNumbers kInterPatternNumbers =
    NumbersOfPatterns({0,  16, 1,  2,  4,  8,  32, 3,  5,  10, 12, 15, 47, 7,  11, 13,
                       14, 6,  9,  31, 35, 37, 42, 44, 33, 34, 36, 40, 39, 43, 45, 46,
                       17, 18, 20, 24, 19, 21, 26, 28, 23, 27, 29, 30, 22, 25, 38, 41});

}  // namespace svq3
