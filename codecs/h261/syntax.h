#pragma once

#include "codecs/h261/analysis.h"
#include "codecs/macroblocks/residual.h"
#include "support/bit_writer.h"

// The layers of the bit stream: picture, GOB, macroblock, block.
namespace h261 {

constexpr int kPictureHeaderBits = 32, kGobHeaderBits = 26;

// A picture is a whole number of 32-bit words: a start code closes it, and zeros fill the last.
constexpr int kWordBits = 32;
void PutPictureHeader(BitWriter& writer, PictureFormat format, i32 frameNumber);
void PutPictureEnd(BitWriter& writer);

// All GOBs without a macroblock: nothing has changed.
void PutEmptyGobs(BitWriter& writer, PictureFormat format, int quantiser);

// Writes the headers of one GOB, which tell only what differs from the macroblock sent before.
class GobHeaders {
 public:
  // Writes the GOB's own header.
  GobHeaders(BitWriter& writer, int gobNumber, int quantiser);

  // Macroblocks come in the order of their index, 0 to 32. An inter one has a pattern that is not
  // 0.
  void PutMacroblock(int index, const MacroblockPlan& plan, int quantiser, u32 pattern);

 private:
  void PutType(Prediction prediction, int quantiser);

  BitWriter& writer_;
  int quantiser_;
  int lastIndex_ = -1;
  MotionVector lastVector_;
};

void PutBlocks(BitWriter& writer, const macroblocks::Residual& residual);

}  // namespace h261
