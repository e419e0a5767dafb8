#pragma once

#include "support/types.h"

namespace mlz {

// An MLZ stream is a row of tokens, without header or end mark. The first byte of a token tells its
// kind:
//
//   1xxxxxxx  x + 1 literal bytes follow
//   00llllhh  short match, one byte b follows:  length l + 3, distance (h << 8 | b) + 1
//   01llllll  long match, two bytes w follow:   length l + 4, distance w + 1
//
// A match copies bytes from so far back in the output, one by one, so that it may repeat its own.

constexpr u32 kMostLiterals = 128;

constexpr u32 kShortest = 3;  // length of a short match
constexpr u32 kLongestShort = 18;
constexpr u32 kFarthestShort = 1024;

constexpr u32 kShortestLong = 4;
constexpr u32 kLongest = 67;
constexpr u32 kFarthest = 65536;

struct Match {
  u32 length = 0, distance = 0;

  bool FitsShort() const {
    return length >= kShortest && length <= kLongestShort && distance <= kFarthestShort;
  }
  bool FitsLong() const { return length >= kShortestLong; }
};

}  // namespace mlz
