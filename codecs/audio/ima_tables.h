#pragma once

#include <algorithm>
#include <array>

#include "support/types.h"

// The tables of IMA ADPCM.
namespace audio {

inline constexpr i32 kImaLastStep = 88;

inline constexpr std::array<i16, kImaLastStep + 1> kImaSteps{
    7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,   21,    23,
    25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,   73,    80,
    88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,  253,   279,
    307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,  876,   963,
    1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749, 3024,  3327,
    3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,  9493, 10442, 11487,
    12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};

// The step index after each code, for every index before it. The sign bit (8) does not count.
inline constexpr auto kImaNextIndex = [] {
  constexpr i32 kMoves[8] = {-1, -1, -1, -1, 2, 4, 6, 8};
  std::array<std::array<u8, 8>, kImaSteps.size()> next{};
  for (i32 index = 0; index <= kImaLastStep; ++index)
    for (u32 code = 0; code < 8; ++code)
      next[index][code] = static_cast<u8>(std::clamp(index + kMoves[code], 0, kImaLastStep));
  return next;
}();

// How far each code moves the predictor, for every step index.
inline constexpr auto kImaDistances = [] {
  std::array<std::array<i32, 16>, kImaSteps.size()> distances{};
  for (std::size_t index = 0; index < kImaSteps.size(); ++index)
    for (u32 code = 0; code < 16; ++code) {
      const i32 step = kImaSteps[index];
      const i32 distance = (step >> 3) + (code & 4 ? step : 0) + (code & 2 ? step >> 1 : 0) +
                           (code & 1 ? step >> 2 : 0);
      distances[index][code] = code & 8 ? -distance : distance;
    }
  return distances;
}();

}  // namespace audio
