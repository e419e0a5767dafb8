#pragma once

#include "codecs/dv/code_table.h"

namespace dv {

// What a code says: so many zeros, then a coefficient.
struct Step {
  i16 amplitude;
  u8 run;     // at the end of a block 63, which leads past the last coefficient from anywhere
  u8 length;  // with the sign bit
};

inline constexpr u32 kLongestCode = 16;

namespace detail {

// The tables take the next 13 bits, enough for every code but the amplitude escape: most codes show
// in the first 10 of them, those that begin with 11111 in the last 8.
inline constexpr int kLookupBits = 13;
inline constexpr int kShortBits = 10;
inline constexpr int kLongBits = 8;
inline constexpr u32 kLongPrefix = 0b11111;

struct Lookup {
  Step shortCodes[1 << kShortBits];
  Step longCodes[1 << kLongBits];
};

constexpr Lookup BuildLookup() {
  Lookup lookup{};
  const auto enter = [&](u32 bits, i16 amplitude, int run, int length) {
    const int freeBits = kLookupBits - length;
    const Step step{amplitude, static_cast<u8>(run), static_cast<u8>(length)};
    for (u32 next = bits << freeBits; next < (bits + 1) << freeBits; ++next)
      if (next >> kLongBits == kLongPrefix)
        lookup.longCodes[next % (1 << kLongBits)] = step;
      else
        lookup.shortCodes[next >> (kLookupBits - kShortBits)] = step;
  };
  for (const Code& code : kCodes) {
    const i16 amplitude = code.amplitude;
    if (amplitude != 0) {
      enter(code.bits << 1, amplitude, code.run, code.length + 1);
      enter(code.bits << 1 | 1, -amplitude, code.run, code.length + 1);
    } else if (code.run != 0) {
      enter(code.bits, 0, code.run - 1, code.length);
    }
  }
  enter(kEndOfBlock.bits, 0, 63, kEndOfBlock.length);
  for (int run = 0; run < 1 << kZerosEscapeBits; ++run)
    enter(kZerosEscape.bits << kZerosEscapeBits | run, 0, run,
          kZerosEscape.length + kZerosEscapeBits);
  return lookup;
}

inline constexpr Lookup kLookup = BuildLookup();

}  // namespace detail

// The code that the window begins with, top bit first.
inline Step ReadCode(u64 window) {
  using namespace detail;
  if (window >> 59 != kLongPrefix) return kLookup.shortCodes[window >> (64 - kShortBits)];
  if (window >> (64 - kAmplitudeEscape.length) != kAmplitudeEscape.bits)
    return kLookup.longCodes[window >> (64 - kLookupBits) & ((1 << kLongBits) - 1)];
  const i16 amplitude = static_cast<i16>(window >> 49 & 0xFF);
  const bool negative = window >> 48 & 1;
  return {negative ? static_cast<i16>(-amplitude) : amplitude, 0, kLongestCode};
}

}  // namespace dv
