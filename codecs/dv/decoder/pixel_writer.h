#pragma once

#include "codecs/dv/decoder/decoded_segment.h"
#include "codecs/dv/decoder/pixel_format.h"
#include "codecs/dv/picture_size.h"

namespace dv {

// Writes the samples of a macroblock as pixels: luma blocks 0 and 1 from `first` on, 2 and 3 from
// `second` on, each line rowBytes below the one before. Chroma is repeated, not interpolated.
using PixelWriter = void (*)(const DecodedMacroblock& macroblock, u8* first, u8* second,
                             std::size_t rowBytes);

PixelWriter PixelWriterFor(PixelFormat format, Sampling sampling, PictureSize size);

// Four bytes a pixel have room for every chroma sample of a 4:2:0 picture of half the size; two
// bytes a pixel take the means of pairs, as luma does.
constexpr bool KeepsChromaWidth(PixelFormat format, Sampling sampling) {
  return sampling == Sampling::k411 || BytesPerPixel(format) == 4;
}

}  // namespace dv
