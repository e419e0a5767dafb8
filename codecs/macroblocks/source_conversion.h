#pragma once

#include "codecs/macroblocks/picture.h"
#include "codecs/macroblocks/source_pixels.h"

namespace macroblocks {

constexpr u8 kGray = 128;

// Fills the macroblocks that cover the source, in the picture's top left corner, and leaves the
// others alone. What the picture has no room for is cut off. An odd last column or row counts
// twice; the rest of its macroblocks is gray. RGB becomes ITU-R BT.601 in full range.
void ConvertSource(const SourcePixels& source, const Picture& picture);

// The same, and the other macroblocks become as black as an intra block can be: once coded, they
// never change.
void ConvertSourceOnBlack(const SourcePixels& source, const Picture& picture);

}  // namespace macroblocks
