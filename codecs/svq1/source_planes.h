#pragma once

#include "codecs/macroblocks/source_pixels.h"

namespace svq1 {

// 4:1:0: a chroma sample stands for 4 x 4 pixels.
constexpr int kChromaStep = 4;

constexpr int ChromaSamplesFor(int pixels) { return (pixels + kChromaStep - 1) / kChromaStep; }

// Fills the planes, which cover the source, with its samples and repeats their edges. Chroma comes
// from whole blocks of pixels alone, where there is one. The source is not RGB of 16 bits.
void ConvertSource(const macroblocks::SourcePixels& source, const macroblocks::Plane& luma,
                   const macroblocks::Plane& cb, const macroblocks::Plane& cr);

}  // namespace svq1
