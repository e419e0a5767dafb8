#pragma once

#include <array>
#include <bit>
#include <span>

#include "support/bit_writer.h"

// Nearly all of a picture is code numbers, sent in an interleaved exp-Golomb code: each bit of
// number + 1 below its highest follows a 0, and a 1 ends the code.
namespace svq3 {

constexpr int CodeLength(u32 number) { return 2 * std::bit_width(number + 1) - 1; }

// 0, 1, -1, 2, -2 and so on.
constexpr u32 SignedNumber(int value) { return value > 0 ? 2 * value - 1 : -2 * value; }
constexpr int SignedCodeLength(int value) { return CodeLength(2 * (value < 0 ? -value : value)); }

// Bit i of the index stands at place 2 i + 1.
inline constexpr auto kSpreadBits = [] {
  std::array<u16, 256> spread{};
  for (int i = 1; i < 256; ++i) spread[i] = static_cast<u16>(spread[i / 2] << 2 | (i & 1) << 1);
  return spread;
}();

// The number is below 65535.
constexpr BitCode CodeOf(u32 number) {
  const u32 top = std::bit_width(number + 1) - 1, rest = (number + 1) ^ 1u << top;
  return {u32{kSpreadBits[rest >> 8]} << 16 | kSpreadBits[rest & 0xFF] | 1, 2 * top + 1};
}

// The code numbers of one macroblock's levels, in the order in which they are sent.
class CodeList {
 public:
  void Add(u32 number) { numbers_[size_++] = static_cast<u16>(number); }
  std::size_t Size() const { return size_; }
  void CutTo(std::size_t size) { size_ = size; }
  std::span<const u16> Numbers() const { return {numbers_.data(), size_}; }

 private:
  // A number for each sample, and at most two end codes for each of 24 blocks.
  std::array<u16, 384 + 2 * 24> numbers_;
  std::size_t size_ = 0;
};

}  // namespace svq3
