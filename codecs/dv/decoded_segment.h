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

// How much of the picture is reconstructed.
enum class PictureSize : u8 {
  kFull,
  kField,  // the lines of the first field
  kHalf,   // the same at half the width, from the lowest frequencies only
};

constexpr int WidthOf(PictureSize size) {
  return size == PictureSize::kHalf ? kPictureWidth / 2 : kPictureWidth;
}
constexpr int HeightOf(PictureSize size, System system) {
  return size == PictureSize::kFull ? PictureHeight(system) : PictureHeight(system) / 2;
}

}  // namespace dv
