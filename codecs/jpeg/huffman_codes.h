#pragma once

#include <array>
#include <bit>
#include <memory>

#include "codecs/jpeg/standard_tables.h"

namespace jpeg {

// How JPEG writes a value: its size, the number of bits of its magnitude, selects the code, and
// that many amplitude bits follow. A negative value has those of value - 1.
struct Amplitude {
  u16 bits, size;
};
inline constexpr int kMaxValue = 2046;  // a difference of two DC values
inline constexpr auto kAmplitudes = [] {
  std::array<Amplitude, 2 * kMaxValue + 1> amplitudes{};
  for (int value = -kMaxValue; value <= kMaxValue; ++value) {
    const int size = std::bit_width(static_cast<u32>(value < 0 ? -value : value));
    const int bits = (value < 0 ? value - 1 : value) & ((1 << size) - 1);
    amplitudes[value + kMaxValue] = {static_cast<u16>(bits), static_cast<u16>(size)};
  }
  return amplitudes;
}();

// A table as the coder uses it. The low four bits of a symbol tell how many amplitude bits follow
// its code, so each entry leaves room for them: the coder adds the amplitude and writes both at
// once.
struct HuffmanCodes {
  struct Entry {
    u32 bits = 0;
    i32 length = 0;  // 0 when the table has no code for the symbol
  };

  // The code of a value behind a run of zeros, with its amplitude.
  Entry CodeOf(int run, int value) const {
    const Amplitude amplitude = kAmplitudes[value + kMaxValue];
    const Entry& code = symbols[run << 4 | amplitude.size];
    return {code.bits | amplitude.bits, code.length};
  }

  HuffmanTable table;
  std::array<Entry, 256> symbols{};

  // CodeOf for the values around zero, which are nearly all that a picture has: one look-up each.
  static constexpr int kSmall = 16;
  std::array<std::array<Entry, 2 * kSmall>, 16> small;  // by run and value + kSmall
};

// Assigns the codes (ISO/IEC 10918-1, Annex C). Null for a table that no decoder can take: with
// more codes than its lengths have room for, the code of ones alone being reserved.
std::shared_ptr<const HuffmanCodes> BuildHuffmanCodes(const HuffmanTable& table);

// In the order in which a stream lists its tables: the lowest bit tells chrominance, the next AC.
enum HuffmanKind { kLuminanceDc, kChrominanceDc, kLuminanceAc, kChrominanceAc };
using HuffmanTables = std::array<std::shared_ptr<const HuffmanCodes>, 4>;

// The standard's own tables, which all compressors share.
const HuffmanTables& StandardHuffmanTables();

// In bits, of the tables that are not the standard's; 0 when all are.
int LongestOwnCode(const HuffmanTables& tables);

}  // namespace jpeg
