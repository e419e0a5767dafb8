#pragma once

#include <span>

#include "support/types.h"

namespace pixels {

// How 15-bit colours look in an 8-bit destination: four palette indices a colour, one a dither
// level. Two colours that differ only in the lowest bit of blue share an entry. The host makes the
// table; this only reads it.
class ColourLookup {
 public:
  static constexpr std::size_t kEntryCount = 16384;

  explicit ColourLookup(std::span<const u32, kEntryCount> entries) : entries_(entries.data()) {}

  // colour has five bits each of red, green and blue from bit 14 down; bit 15 does not matter.
  u32 Entry(u16 colour) const { return entries_[(colour & 0x7FFF) >> 1]; }

 private:
  const u32* entries_;
};

}  // namespace pixels
