#pragma once

#include <variant>

#include "codecs/macroblocks/picture.h"
#include "codecs/macroblocks/source_pixels.h"

namespace svq3 {

// RGB of 24 or 32 bits, packed YUV, or planes whose chroma has half the size, rounded down.
using Source = std::variant<macroblocks::SourcePixels, macroblocks::ConstPicture>;

// The source in whole macroblocks, with its last column and row repeated: in `room`, which has that
// size, unless it can be read where it is. RGB becomes ITU-R BT.601 in full range.
macroblocks::ConstPicture PlanesOf(const Source& source, const macroblocks::Picture& room);

}  // namespace svq3
