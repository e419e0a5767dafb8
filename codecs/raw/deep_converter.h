#pragma once

#include "codecs/raw/deep_dither_matrix.h"

namespace raw {

// Turns pixels of a deep format into destination pixels. One call takes at most kDeepDitherSize of
// them, so that one row of the dither matrix, its first value for the first pixel, covers them all.
using DeepRowConverter = void (*)(const u8* source, u8* destination, int count, const i16* dither);

// Answers null where a deep format can't be drawn in the destination's format. A picture drawn in
// its own format is copied, dithered or not.
DeepRowConverter PickDeepRowConverter(FourCC source, FourCC destination, bool dithered);

}  // namespace raw
