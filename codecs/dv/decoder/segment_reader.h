#pragma once

#include <span>

#include "codecs/dv/decoder/decoded_segment.h"
#include "codecs/dv/picture_size.h"

namespace dv {

inline constexpr std::size_t kSegmentBytes = kSegmentBlocks * kBlockBytes;

// Reads the coefficients of a segment from its five video blocks and scales them for the inverse
// transform. Damaged bytes give some coefficients or other.
void ReadSegment(std::span<const u8, kSegmentBytes> bytes, PictureSize size,
                 DecodedSegment& segment);

}  // namespace dv
