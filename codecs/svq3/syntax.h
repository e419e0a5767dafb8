#pragma once

#include <optional>
#include <vector>

#include "codecs/svq3/macroblock.h"

namespace svq3 {

constexpr int kLargestSize = 4095;

struct SequenceHeader {
  int width = 0, height = 0;
  bool thirdPels = false;

  int Columns() const { return macroblocks::MacroblocksFor(width); }
  int Rows() const { return macroblocks::MacroblocksFor(height); }
  int Macroblocks() const { return Columns() * Rows(); }
};

struct PictureHeader {
  SequenceHeader sequence;
  bool isKey = false;
  u8 number = 0;
  int quantiser = 0;
  bool adaptive = false;  // macroblocks may change the quantiser
};

std::vector<u8> BytesOf(const SequenceHeader& header);

// A slice in a packet says where it begins; any other is the whole picture.
void WriteSliceHeader(const PictureHeader& header, std::optional<int> firstInPacket,
                      BitWriter& writer);

// The decoder holds the quantiser that the slice or a macroblock has last sent.
bool SendsQuantiser(const Macroblock& macroblock, const PictureHeader& header);
int BitsOf(const Macroblock& macroblock, const PictureHeader& header, int heldQuantiser);
void WriteMacroblock(const Macroblock& macroblock, const PictureHeader& header, int heldQuantiser,
                     BitWriter& writer);

}  // namespace svq3
