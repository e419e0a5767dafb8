#pragma once

#include "codecs/dv/decoder/picture.h"
#include "codecs/dv/decoder/pixel_format.h"

namespace dv {

// Hides the combs that two fields leave where something moves: every line becomes half of itself
// and a quarter of each neighbour. The width is at most that of a frame.
void BlendLines(PixelFormat format, Picture picture, int width, int height);

}  // namespace dv
