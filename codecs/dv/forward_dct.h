#pragma once

#include "codecs/dv/segment.h"

// From samples to weighted DCT coefficients in scan order, one bit finer than DV codes them.
namespace dv {

enum class ForwardDct : u8 {
  k88,            // all eight lines as one picture
  k248,           // sums and differences of the two fields
  kField,         // four lines of one field, in rows 0 to 3, that stand for both
  kFieldReduced,  // the same, with pairs of neighbouring samples made equal
};

// Transforms the values of a block and sets its DCT mode.
void Transform(Block& block, ForwardDct dct);

// The same in plain 32-bit arithmetic, coefficient by coefficient: the measure for the other.
void TransformPlain(Block& block, ForwardDct dct);

// Whether the two fields of a block differ so much that 2-4-8 suits it better. The bias speaks for
// 8-8.
DctMode ChooseDctMode(const Block& block, int bias);

// How the blocks of a whole picture are transformed.
enum class PictureTransform : u8 { kAdaptive, kField, kFieldReduced };

void TransformSegment(Segment& segment, PictureTransform transform);

}  // namespace dv
