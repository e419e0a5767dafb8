#pragma once

#include "codecs/jpeg/motion_jpeg_field.h"

namespace jpeg {

// Writes the coded data of a format A field that has restart intervals as one run, without stuffed
// bytes and markers. Each marker starts the DC prediction afresh, and the data before it are padded
// to a byte. So that they still decode without the markers, the first DC value of each component is
// coded again, against the last one before the marker, and all other bits move up.
//
// Answers false when the data are damaged, don't fit, or when the Huffman tables lack a code that a
// new DC difference needs.
bool JoinRestartIntervals(const MotionJpegField& field, ByteWriter& writer);

}  // namespace jpeg
