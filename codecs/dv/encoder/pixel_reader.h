#pragma once

#include <span>

#include "codecs/dv/encoder/colour_tables.h"
#include "codecs/dv/encoder/segment_coding.h"
#include "codecs/dv/picture_size.h"

// Reads the pixels of the encoder's source picture.
namespace dv {

enum class SourceFormat : u8 {
  kArgb,  // A R G B
  k2vuy,  // Cb Y Cr Y for two pixels
  kV408,  // Cb Y Cr A
  kR408,  // A Y Cb Cr, with black at Y 0
};

constexpr std::size_t BytesPerPixel(SourceFormat format) {
  return format == SourceFormat::k2vuy ? 2 : 4;
}

inline constexpr Fixed kDefaultGamma = 0x28000;  // 2.5

struct Source {
  std::span<const u8> pixels;
  std::size_t rowBytes;
  SourceFormat format;
  PictureSize size;
  Fixed gamma = kDefaultGamma;  // of RGB pixels
};

// Whether the pixels suffice for a picture of the system.
bool IsComplete(const Source& source, System system);

// Fills the segment's blocks with the samples of the macroblocks at these places. Of a source that
// is one field the blocks get rows 0 to 3 only.
void FetchSegment(const Source& source, Sampling sampling, const ColourTables& colours,
                  std::span<const MacroblockPlace, kSegmentBlocks> places, SegmentCoding& segment);

}  // namespace dv
