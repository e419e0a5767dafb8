#pragma once

#include "codecs/h263/picture_format.h"
#include "codecs/macroblocks/residual.h"
#include "support/bit_writer.h"

// The layers of the bit stream: picture, GOB, macroblock, block.
namespace h263 {

constexpr int kPictureHeaderBits = 50;

struct PictureHeader {
  PictureFormat format;
  u32 temporalReference;  // its low 8 bits are sent
  bool inter;             // all but the first of a sequence are, key frames too
  bool unrestrictedVectors;
};

void PutPictureHeader(BitWriter& writer, const PictureHeader& header, int quantiser);
void PutGobHeader(BitWriter& writer, int row, int quantiser);

// A whole inter picture in which nothing has changed.
void PutEmptyPicture(BitWriter& writer, PictureHeader header, int quantiser);

struct MacroblockHeader {
  bool intra;
  u32 pattern;
  int quantiserStep;
  MotionVector vectorDifference;
};

// Of a macroblock that is coded.
void PutMacroblockHeader(BitWriter& writer, bool interPicture, const MacroblockHeader& header);
void PutBlocks(BitWriter& writer, const macroblocks::Residual& residual);

}  // namespace h263
