#pragma once

#include <string_view>
#include <vector>

#include "codecs/reference_decoding_testing.h"

// The numbers of the SVQ3 format, in a copy that the compressor does not see.
namespace reference::svq3 {

constexpr Vector kFrameSizes[] = {{160, 120}, {128, 96},    {176, 144}, {352, 288},
                                  {704, 576}, {1152, 1408}, {320, 240}};
constexpr Vector kPartitionOfType[] = {{16, 16}, {16, 16}, {8, 16}, {16, 8},
                                       {8, 8},   {4, 8},   {8, 4},  {4, 4}};

// By quantiser.
constexpr int kScales[32] = {3881,  4351,  4890,  5481,  6154,   6914,   7761,   8718,
                             9781,  10987, 12339, 13828, 15523,  17435,  19561,  21873,
                             24552, 27656, 30847, 34870, 38807,  43747,  49103,  54683,
                             61694, 68745, 77615, 89113, 100253, 109366, 126635, 141533};
constexpr int kChromaQuantisers[32] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10,
                                       11, 12, 13, 14, 15, 16, 17, 17, 18, 19, 20,
                                       20, 21, 22, 22, 23, 23, 24, 24, 25, 25};
constexpr int kFilterLimits[32] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1,
                                   2, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5};

// By code number: ITU-T H.264, Table 9-4.
constexpr int kIntraPatterns[48] = {47, 31, 15, 0,  23, 27, 29, 30, 7,  11, 13, 14, 39, 43, 45, 46,
                                    16, 3,  5,  10, 12, 19, 21, 26, 28, 35, 37, 42, 44, 1,  2,  4,
                                    8,  17, 18, 20, 24, 6,  9,  22, 25, 32, 33, 34, 36, 40, 38, 41};
constexpr int kInterPatterns[48] = {0,  16, 1,  2,  4,  8,  32, 3,  5,  10, 12, 15, 47, 7,  11, 13,
                                    14, 6,  9,  31, 35, 37, 42, 44, 33, 34, 36, 40, 39, 43, 45, 46,
                                    17, 18, 20, 24, 19, 21, 26, 28, 23, 27, 29, 30, 22, 25, 38, 41};

constexpr int kZigzag[] = {0, 1, 4, 8, 5, 2, 3, 6, 9, 12, 13, 10, 7, 11, 14, 15};
constexpr int kHalfScans[2][8] = {{0, 1, 2, 6, 10, 3, 7, 11}, {4, 8, 5, 9, 12, 13, 14, 15}};
constexpr int kChromaMeanScan[] = {0, 1, 2, 3};

struct RunLevel {
  int run, level;
};
struct LevelCodes {
  std::vector<RunLevel> listed;   // for the code numbers 1, 3, 5 ...
  std::vector<int> firstEscaped;  // level, by run
};
// clang-format off
inline const LevelCodes kWholeBlockCodes = {
    {{0, 1}, {1, 1}, {2, 1}, {0, 2}, {3, 1}, {4, 1}, {5, 1}, {0, 3},
     {1, 2}, {2, 2}, {6, 1}, {7, 1}, {8, 1}, {9, 1}, {0, 4}},
    {5, 3, 3, 2, 2, 2, 2, 2, 2, 2, 1, 1, 1, 1, 1, 1}};
inline const LevelCodes kHalfBlockCodes = {
    {{0, 1}, {1, 1}, {0, 2}, {2, 1}, {0, 3}, {0, 4}, {0, 5}, {3, 1},
     {4, 1}, {1, 2}, {1, 3}, {0, 6}, {0, 7}, {0, 8}, {0, 9}},
    {10, 4, 2, 2, 2, 1, 1, 1}};
inline const LevelCodes kChromaMeanCodes = {{{0, 1}, {0, 2}, {1, 1}}, {3, 2, 1, 1}};
// clang-format on

// How a 4 x 4 block was predicted; kNone stands for a block outside the slice.
enum Mode { kNone, kMean, kVertical, kHorizontal, kDownRight, kDownLeft };

// The rank of each mode from kMean on, by the modes above and to the left.
constexpr std::string_view kModeRanks[6][6] = {
    {"0----", "0-1--", "0-1--", "1-0--", "1-0--", "1-0--"},
    {"01---", "02134", "01234", "12034", "03214", "04132"},
    {"10---", "10234", "10234", "20134", "20314", "01243"},
    {"01---", "02134", "02134", "13024", "13024", "04123"},
    {"10---", "12304", "10324", "23014", "13204", "01234"},
    {"10---", "01243", "10243", "13042", "01423", "03142"},
};

// The code number of two ranks a and b, at 5 a + b.
constexpr int kRankPairCodes[25] = {0,  2,  3, 9,  10, 1,  4,  8,  11, 18, 5,  7, 12,
                                    17, 19, 6, 13, 16, 20, 23, 14, 15, 21, 22, 24};

}  // namespace reference::svq3
