#pragma once

#include <initializer_list>

#include "codecs/svq3/code_numbers.h"

namespace svq3 {

// The places of a block's coefficients, counted row by row, in the order in which they are sent.
inline constexpr std::array<u8, 16> kZigzagScan{0, 1,  4,  8,  5, 2,  3,  6,
                                                9, 12, 13, 10, 7, 11, 14, 15};
inline constexpr std::array<u8, 15> kAcScan{1, 4, 8, 5, 2, 3, 6, 9, 12, 13, 10, 7, 11, 14, 15};
inline constexpr std::array<u8, 8> kFirstHalfScan{0, 1, 2, 6, 10, 3, 7, 11};
inline constexpr std::array<u8, 8> kSecondHalfScan{4, 8, 5, 9, 12, 13, 14, 15};
inline constexpr std::array<u8, 4> kChromaDcScan{0, 1, 2, 3};

constexpr u32 kEndOfBlock = 0;

// The code numbers of a positive level behind a run of zeros. A negative level has the next one.
class LevelCodes {
 public:
  // For each run the numbers of level 1, 2 and so on. All other pairs follow behind those, level by
  // level, each run counting from its first level that is not listed.
  constexpr LevelCodes(int runs, std::initializer_list<std::initializer_list<int>> listed)
      : perLevel_(2 * runs) {
    int firstEscape = 1;
    for (const auto& numbers : listed) firstEscape += 2 * static_cast<int>(numbers.size());
    for (int run = 0; run < runs; ++run) {
      int level = 1;
      if (run < static_cast<int>(listed.size()))
        for (const int number : listed.begin()[run]) Set(run, level++, number);
      for (int number = firstEscape + 2 * run; level <= kTabled; number += perLevel_)
        Set(run, level++, number);
    }
  }

  constexpr u32 Number(int run, int level) const {
    const int tabled = std::min(level, kTabled);
    return numbers_[run][tabled] + (level - tabled) * perLevel_;
  }
  // Levels above 16 count as 16.
  constexpr int RoughBits(int run, int level) const { return bits_[run][std::min(level, kTabled)]; }

 private:
  static constexpr int kTabled = 16;

  constexpr void Set(int run, int level, int number) {
    numbers_[run][level] = static_cast<u16>(number);
    bits_[run][level] = static_cast<u8>(CodeLength(number));
  }

  int perLevel_;
  u16 numbers_[16][kTabled + 1] = {};
  u8 bits_[16][kTabled + 1] = {};
};

inline constexpr LevelCodes kBlockCodes{
    16, {{1, 7, 15, 29}, {3, 17}, {5, 19}, {9}, {11}, {13}, {21}, {23}, {25}, {27}}};
inline constexpr LevelCodes kHalfBlockCodes{
    8, {{1, 5, 9, 11, 13, 23, 25, 27, 29}, {3, 19, 21}, {7}, {15}, {17}}};
inline constexpr LevelCodes kChromaDcCodes{4, {{1, 3}, {5}}};

// What a level of 1 behind a run is worth in an inter block, and what any larger one is.
inline constexpr std::array<u8, 16> kWorthOfOne{3, 2, 2, 1, 1, 1};
constexpr int kWorthOfMore = 9;

}  // namespace svq3
