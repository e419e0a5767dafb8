#pragma once

#include <optional>
#include <span>

#include "codecs/pixels/colour_lookup.h"

namespace rpza {

// Where a band is drawn. Width and height count the picture's own pixels, also when each of them
// covers 2x2 of the destination; nothing outside them is written.
struct Destination {
  u8* first;
  std::ptrdiff_t rowBytes;
  int width;
  int height;
  std::optional<pixels::ColourLookup> lookup;  // for 8-bit destinations only
};

// Draws the destination's block rows from data that begins with the first one's elements, and
// answers how many bytes it used. A frame that ends early uses all of them and leaves the rest of
// the picture as it was. blocksAcross is that of the coded picture, which may be wider than what is
// drawn. A block row never needs more than blocksAcross x kLargestBlockBytes.
using Decoder = std::size_t (*)(std::span<const u8> data, int blocksAcross,
                                const Destination& destination);

// The decoder for a pixel format, at the picture's size or at twice its size; nullptr when the
// format can't be drawn.
Decoder FindDecoder(FourCC format, bool doubled);

}  // namespace rpza
