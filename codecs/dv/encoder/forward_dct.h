#pragma once

#include "codecs/dv/encoder/segment_coding.h"

// From samples to weighted DCT coefficients in scan order, one bit finer than DV codes them.
namespace dv {

enum class BlockTransform : u8 {
  k88,            // all eight lines as one picture
  k248,           // sums and differences of the two fields
  kField,         // rows 0 to 3 are lines of one field, which stands for both
  kFieldReduced,  // the same at half the horizontal resolution
};

// Transforms the values of a block in place and sets its DCT mode.
void ForwardDct(BlockCoding& block, BlockTransform transform);

// The same, one value at a time: the reference for the fast form.
void PlainForwardDct(BlockCoding& block, BlockTransform transform);

// How the blocks of a whole picture are transformed.
enum class PictureTransform : u8 {
  kAdaptive,  // 8-8, or 2-4-8 where the fields of a block differ much
  kField,
  kFieldReduced,  // luma reduced, chroma not
};

void TransformSegment(SegmentCoding& segment, PictureTransform transform);

}  // namespace dv
