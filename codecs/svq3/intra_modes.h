#pragma once

#include <array>

#include "support/types.h"

namespace svq3 {

// How a block of 4 x 4 is predicted. To their neighbours, the blocks of all other kinds of
// macroblock are kDc.
enum BlockMode : u8 { kDc, kVertical, kHorizontal, kDownRight, kDownLeft, kNoBlock };
constexpr int kBlockModes = kNoBlock;

// How all luma of a macroblock is predicted. The format's mode 0, the mean, is never chosen.
enum class WholeMode { kVertical = 1, kHorizontal, kPlane };

// What is sent for each mode, by the modes of the block above and of the block to the left. Modes
// that lack their neighbours have 9.
inline constexpr std::array<u8, kBlockModes> kModeRanks[kBlockModes + 1][kBlockModes + 1] = {
    // clang-format off
    {{0,2,1,3,4}, {0,1,2,3,4}, {1,2,0,3,4}, {0,3,2,1,4}, {0,4,1,3,2}, {0,1,9,9,9}},
    {{1,0,2,3,4}, {1,0,2,3,4}, {2,0,1,3,4}, {2,0,3,1,4}, {0,1,2,4,3}, {1,0,9,9,9}},
    {{0,2,1,3,4}, {0,2,1,3,4}, {1,3,0,2,4}, {1,3,0,2,4}, {0,4,1,2,3}, {0,1,9,9,9}},
    {{1,2,3,0,4}, {1,0,3,2,4}, {2,3,0,1,4}, {1,3,2,0,4}, {0,1,2,3,4}, {1,0,9,9,9}},
    {{0,1,2,4,3}, {1,0,2,4,3}, {1,3,0,4,2}, {0,1,4,2,3}, {0,3,1,4,2}, {1,0,9,9,9}},
    {{0,9,1,9,9}, {0,9,1,9,9}, {1,9,0,9,9}, {1,9,0,9,9}, {1,9,0,9,9}, {0,9,9,9,9}},
    // clang-format on
};

}  // namespace svq3
