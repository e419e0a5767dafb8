#pragma once

#include "codecs/svq3/macroblock.h"

namespace svq3 {

// Distances are in whole pels from the predictor.
struct SearchRules {
  int goodEnough;  // a sum of differences at the predictor that ends the search
  bool isLarge;    // heeds the unrest around it, and is refined to third pels
  int hold;        // how near the neighbours' vectors are drawn before they are tried
  int reach;       // where a walk ends
};

constexpr int kFarthestGuess = 22;

// In the order of the shapes.
inline constexpr SearchRules kSearchRules[] = {
    {512, true, kFarthestGuess, 25},  // 16 x 16
    {256, true, kFarthestGuess, 25},  // 8 x 16
    {256, true, kFarthestGuess, 25},  // 16 x 8
    {128, true, 1, 25},               // 8 x 8
    {64, false, 0, 24},               // 4 x 8
    {64, false, 0, 25},               // 8 x 4
    {32, false, 0, 25},               // 4 x 4
};

inline constexpr MotionVector kWideRing[] = {{0, -7}, {5, -5}, {7, 0},  {5, 5},
                                             {0, 7},  {-5, 5}, {-7, 0}, {-5, -5}};
inline constexpr MotionVector kDiamond[] = {{-2, 0}, {-1, -1}, {0, -2}, {1, -1},
                                            {2, 0},  {1, 1},   {0, 2},  {-1, 1}};
inline constexpr MotionVector kCross[] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};
inline constexpr MotionVector kHalfPelRing[] = {{0, -1}, {0, 1}, {1, 0},  {-1, 0},
                                                {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};

// The ways from a half-pel vector to the third pels next to it, in sixths. A whole one has none.
inline std::span<const MotionVector> ThirdsAround(MotionVector half) {
  static constexpr MotionVector kAcross[] = {{-1, -2}, {-1, 0}, {-1, 2}, {1, -2}, {1, 0}, {1, 2}};
  static constexpr MotionVector kDown[] = {{-2, -1}, {0, -1}, {2, -1}, {-2, 1}, {0, 1}, {2, 1}};
  static constexpr MotionVector kBoth[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  static constexpr std::span<const MotionVector> kAll[2][2] = {{{}, kAcross}, {kDown, kBoth}};
  return kAll[half.y & 1][half.x & 1];
}

}  // namespace svq3
