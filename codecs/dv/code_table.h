#pragma once

#include <array>

#include "support/types.h"

// The variable-length codes of IEC 61834-2. A code stands for `run` zero coefficients and then one
// of the given amplitude, whose sign bit (1 = negative) follows the code. Some stand for zeros
// only (amplitude 0, no sign bit), and one ends the block.
namespace dv {

struct Code {
  u16 bits;
  u8 length;
  u8 run;
  u8 amplitude;
};

inline constexpr Code kEndOfBlock{0b0110, 4, 0, 0};

// What the table has no code for: 1 to 64 zeros, followed by their number less one in 6 bits, and
// an amplitude after no zeros, followed by the amplitude in 8 bits and the sign.
inline constexpr Code kZerosEscape{0b1111110, 7, 0, 0};
inline constexpr int kZerosEscapeBits = 6;
inline constexpr Code kAmplitudeEscape{0b1111111, 7, 0, 0};
inline constexpr int kAmplitudeEscapeBits = 8;

namespace detail {

struct Entry {
  u8 length, run, amplitude;
};

// Ordered so that counting gives the codes: each is the one before plus 1, with zeros appended
// where the length grows. {4, 0, 0} is the end of the block.
inline constexpr Entry kEntries[] = {
    {2, 0, 1},   {3, 0, 2},   {4, 0, 0},   {4, 1, 1},   {4, 0, 3},   {4, 0, 4},   {5, 2, 1},
    {5, 1, 2},   {5, 0, 5},   {5, 0, 6},   {6, 3, 1},   {6, 4, 1},   {6, 0, 7},   {6, 0, 8},
    {7, 5, 1},   {7, 6, 1},   {7, 2, 2},   {7, 1, 3},   {7, 1, 4},   {7, 0, 9},   {7, 0, 10},
    {7, 0, 11},  {8, 7, 1},   {8, 8, 1},   {8, 9, 1},   {8, 10, 1},  {8, 3, 2},   {8, 4, 2},
    {8, 2, 3},   {8, 1, 5},   {8, 1, 6},   {8, 1, 7},   {8, 0, 12},  {8, 0, 13},  {8, 0, 14},
    {8, 0, 15},  {8, 0, 16},  {8, 0, 17},  {9, 11, 1},  {9, 12, 1},  {9, 13, 1},  {9, 14, 1},
    {9, 5, 2},   {9, 6, 2},   {9, 3, 3},   {9, 4, 3},   {9, 2, 4},   {9, 2, 5},   {9, 1, 8},
    {9, 0, 18},  {9, 0, 19},  {9, 0, 20},  {9, 0, 21},  {9, 0, 22},  {10, 5, 3},  {10, 3, 4},
    {10, 3, 5},  {10, 2, 6},  {10, 1, 9},  {10, 1, 10}, {10, 1, 11}, {11, 1, 0},  {11, 2, 0},
    {11, 6, 3},  {11, 4, 4},  {11, 3, 6},  {11, 1, 12}, {11, 1, 13}, {11, 1, 14}, {12, 3, 0},
    {12, 4, 0},  {12, 5, 0},  {12, 6, 0},  {12, 7, 2},  {12, 8, 2},  {12, 9, 2},  {12, 10, 2},
    {12, 7, 3},  {12, 8, 3},  {12, 4, 5},  {12, 3, 7},  {12, 2, 7},  {12, 2, 8},  {12, 2, 9},
    {12, 2, 10}, {12, 2, 11}, {12, 1, 15}, {12, 1, 16}, {12, 1, 17}};

constexpr auto BuildCodes() {
  std::array<Code, std::size(kEntries)> codes{};
  u32 next = 0;
  u8 length = kEntries[0].length;
  for (std::size_t i = 0; i < codes.size(); ++i) {
    const Entry& entry = kEntries[i];
    next <<= entry.length - length;
    length = entry.length;
    codes[i] = {static_cast<u16>(next++), entry.length, entry.run, entry.amplitude};
  }
  return codes;
}

}  // namespace detail

// Every code but the two escapes, the end of the block among them.
inline constexpr auto kCodes = detail::BuildCodes();

}  // namespace dv
