#pragma once

#include <array>

#include "codecs/dv/frame_layout.h"
#include "codecs/dv/tables.h"

// The encoder's working records of one video segment: five macroblocks, which share the room of
// their five video blocks.
namespace dv {

// What the areas of a segment's blocks hold besides 16 bits for each block's DC, DCT mode, class
// and end.
inline constexpr int kSegmentRoom = kSegmentBlocks * (4 * 96 + 2 * 64);

struct BlockCoding {
  // First the samples less 128, row by row; then the coefficients in scan order; after the analysis
  // the AC coefficients as magnitude x 2, plus 1 for a negative one.
  alignas(16) std::array<i16, 64> values;
  DctMode dctMode;

  // Set by the analysis.
  i16 dc;
  i16 largest;                             // AC magnitude
  std::array<i16, kQuantPatterns> bitsAt;  // the bits of the AC codes at each pattern, once counted

  // Chosen by the rate control.
  u8 classNumber;  // 0 to 3: how coarsely the block is quantised for its macroblock's QNO
  i16 bits;        // of the AC codes, as the block is quantised now
};

struct MacroblockCoding {
  std::array<BlockCoding, kBlocks> blocks;
  u8 qno;  // quantisation number, 0 (coarsest) to 15
};

struct SegmentCoding {
  std::array<MacroblockCoding, kSegmentBlocks> macroblocks;
  int bitsLeft;  // of the room; negative while the segment does not fit
};

}  // namespace dv
