#pragma once

#include "codecs/svq3/syntax.h"

namespace svq3 {

// Frames a picture's macroblocks: in one slice, or in a slice for each packet. Each has a marker, a
// length and a header.
class SliceWriter {
 public:
  // A payload of 0 means no packets.
  SliceWriter(const PictureHeader& header, u32 packetPayload, std::span<u8> destination)
      : header_(header), packetPayload_(packetPayload), writer_(destination) {}

  // Ends the slice before it.
  void BeginSlice(int firstMacroblock);
  // A slice always has room for its first.
  bool HasRoomFor(const Macroblock& macroblock) const;
  // Answers its bits.
  int Write(const Macroblock& macroblock);
  // Answers the frame's bytes, unless they did not fit.
  std::optional<std::size_t> Finish();

  // Also those that did not fit.
  i64 Bits() const { return static_cast<i64>(writer_.BitPosition()); }
  int HeldQuantiser() const { return heldQuantiser_; }

 private:
  void EndSlice();

  PictureHeader header_;
  u32 packetPayload_;
  BitWriter writer_;
  std::size_t marker_ = 0;  // the present slice's first byte
  i64 lastBit_ = 0;         // that its packet has room for
  int heldQuantiser_ = 0;
  bool sliceIsEmpty_ = true, sliceTooLong_ = false;
};

}  // namespace svq3
