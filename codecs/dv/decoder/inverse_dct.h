#pragma once

#include "codecs/dv/decoder/decoded_segment.h"
#include "codecs/dv/picture_size.h"

namespace dv {

// Turns the coefficients of a block into samples in place; they lie in 0 to 255 but for overshoot.
// kField leaves the 4 rows of the first field, kHalf of these the means of neighbours: 4 x 4.
void InverseDct(DecodedBlock& block, PictureSize size);

// The same, one value at a time: the reference for the fast form.
void PlainInverseDct(DecodedBlock& block, PictureSize size);

}  // namespace dv
