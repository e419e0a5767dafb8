#pragma once

#include <array>

#include "support/types.h"

namespace svq3 {

constexpr int kCoarsestQuantiser = 31;

template <class Value>
using ByQuantiser = std::array<Value, kCoarsestQuantiser + 1>;

// A coefficient times this is its level, with 20 bits behind the point.
inline constexpr ByQuantiser<i32> kQuantiserScales{
    620, 553, 492, 439, 391, 348, 310, 276, 246, 219, 195, 174, 155, 138, 123, 110,
    98,  87,  78,  69,  62,  55,  49,  44,  39,  35,  31,  27,  24,  22,  19,  17};

// A level times this goes into the inverse transform.
inline constexpr ByQuantiser<i32> kLevelScales{
    3881,  4351,  4890,  5481,  6154,  6914,  7761,   8718,   9781,   10987, 12339,
    13828, 15523, 17435, 19561, 21873, 24552, 27656,  30847,  34870,  38807, 43747,
    49103, 54683, 61694, 68745, 77615, 89113, 100253, 109366, 126635, 141533};

// The mapping of ITU-T H.264, Table 8-15, moved by 12.
inline constexpr ByQuantiser<u8> kChromaQuantisers{0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10,
                                                   11, 12, 13, 14, 15, 16, 17, 17, 18, 19, 20,
                                                   20, 21, 22, 22, 23, 23, 24, 24, 25, 25};

// How far the edge filter may move a sample.
inline constexpr ByQuantiser<u8> kEdgeFilterLimits{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1,
                                                   2, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5};

// What each step down the ranks of the 4 x 4 modes costs, as a sum of differences.
inline constexpr ByQuantiser<u8> kModeRankCosts{1,  1,  1,  1,  2,  2,  2,  2,  3,  3,  3,
                                                4,  4,  4,  5,  6,  6,  7,  8,  9,  10, 11,
                                                13, 14, 16, 17, 20, 23, 25, 29, 32, 36};

// The first quantiser of a sequence is the coarsest whose limit lies above the bits that a picture
// of 176 x 144 would get. The list begins with quantiser 31; 0 takes the rest.
inline constexpr std::array<i32, kCoarsestQuantiser> kFirstQuantiserLimits{
    250,   450,   615,   825,   950,   1150,  1500,  1850,  2200,  2600,  3000,
    3400,  3900,  4950,  5950,  6950,  7950,  9500,  10000, 11050, 12500, 14000,
    16000, 18000, 21000, 25000, 31000, 40000, 54000, 64000, 90000};

}  // namespace svq3
