#pragma once

#include "codecs/dv/frame_layout.h"
#include "codecs/dv/tables.h"

// What the stages of the decoder hand on: a segment is read, transformed and written as pixels.
namespace dv {

// One 8 x 8 block, first with coefficients, then with samples, both in raster order.
struct DecodedBlock {
  alignas(16) i16 values[64];
  DctMode mode;
  u8 next;  // scan position after the last coefficient: 1 when there is only the DC
};

using DecodedMacroblock = DecodedBlock[kBlocks];

struct DecodedSegment {
  DecodedMacroblock macroblocks[kSegmentBlocks];
};

}  // namespace dv
