#pragma once

#include <array>
#include <initializer_list>

#include "support/bit_writer.h"

// Tables of variable-length codes are written as lists that run from the top of the code space
// downward: each event gets the largest code that is still free at its length. So only lengths are
// written down, and no code can be the start of another.
namespace macroblocks {

class CodeSpace {
 public:
  constexpr BitCode Take(u32 length) {
    const u32 shift = kLongest - length, bits = (free_ >> shift) - 1;
    free_ = bits << shift;
    return {bits, length};
  }

 private:
  static constexpr u32 kLongest = 31;

  u32 free_ = 1u << kLongest;  // all below it
};

struct EventsOfLength {
  u32 length;
  std::initializer_list<int> events;
};

// The codes by event; events that are not listed have length 0.
template <std::size_t Count>
constexpr std::array<BitCode, Count> CodesOfEvents(std::initializer_list<EventsOfLength> list) {
  std::array<BitCode, Count> codes{};
  CodeSpace space;
  for (const auto& [length, events] : list)
    for (const int event : events) codes[event] = space.Take(length);
  return codes;
}

struct CountOfLength {
  int count;
  u32 length;
};

// The codes in the order of the list.
template <std::size_t Count>
constexpr std::array<BitCode, Count> CodesInOrder(std::initializer_list<CountOfLength> list) {
  std::array<BitCode, Count> codes{};
  CodeSpace space;
  std::size_t next = 0;
  for (const auto& [count, length] : list)
    for (int i = 0; i < count; ++i) codes[next++] = space.Take(length);
  return codes;
}

// The whole code of every run of zeros with the level behind it, worked out beforehand so that the
// inner loop has no branch. No code is longer than 24 bits.
class RunLevelCodes {
 public:
  constexpr explicit RunLevelCodes(BitCode (*codeOf)(u32 run, int level)) {
    for (u32 run = 0; run < 64; ++run)
      for (int byte = 1; byte < 256; ++byte) {
        const BitCode code = codeOf(run, static_cast<i8>(byte));
        packed_[run][byte] = code.bits << 8 | code.length;
      }
  }

  BitCode Of(u32 run, i8 level) const {
    const u32 packed = packed_[run][static_cast<u8>(level)];
    return {packed >> 8, packed & 0xFF};
  }

 private:
  u32 packed_[64][256] = {};
};

}  // namespace macroblocks
