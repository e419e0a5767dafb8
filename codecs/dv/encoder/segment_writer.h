#pragma once

#include <span>

#include "codecs/dv/encoder/rate_control.h"

namespace dv {

// Writes a quantised segment that fits into its five video blocks, all but their identification.
void WriteSegment(const SegmentCoding& segment, const QuantisedSegment& quantised,
                  std::span<u8, kSegmentBlocks * kBlockBytes> videoBlocks);

}  // namespace dv
