#pragma once

#include <array>

#include "codecs/pixels/colour_lookup.h"

// For tests: the four dither levels of each entry are four neighbouring indices, and so are the
// next entry's, up to index 255 and from 0 again.
inline const pixels::ColourLookup& TestColourLookup() {
  static const auto entries = [] {
    std::array<u32, pixels::ColourLookup::kEntryCount> table;
    for (u32 i = 0; i < table.size(); ++i) table[i] = 0x03020100 + 0x01010101 * (i * 4 % 256);
    return table;
  }();
  static const pixels::ColourLookup lookup(entries);
  return lookup;
}
