#pragma once

#include <optional>
#include <vector>

#include "codecs/flic/flic_frame.h"
#include "codecs/pixels/colour_lookup.h"

namespace flic {

struct Destination {
  u8* first;
  std::ptrdiff_t rowBytes;  // below 0 in a picture that lies bottom up
  int width;
  int height;
};

// What a destination's pixels look like: packed pixels, or for 8-bit destinations the entries of
// the colour lookup, of which each place takes one byte.
struct PixelTable {
  std::array<u32, 256> pixels;
  u32 black;
};

bool CanDraw(FourCC format);

// lookup is for 8-bit destinations only.
PixelTable MakePixelTable(const Palette& palette, FourCC format,
                          const std::optional<pixels::ColourLookup>& lookup);

// The picture that stands, as its indices: a new palette changes all of it.
struct StandingPicture {
  static constexpr u16 kBlack = 256, kNeverDrawn = 257;

  int width = 0;
  std::vector<u16> indices;
};

// Draws the frame into a destination of a format that can be drawn. At damaged data it stops and
// leaves the rest of the picture as it was.
void DrawFrame(const Frame& frame, FourCC format, const PixelTable& table,
               const Destination& destination, StandingPicture& standing);

}  // namespace flic
