/*
 * Writes a frame as slices into one bit buffer and patches each slice's length in once its end is
 * known. BeginSlice(0) comes first, then HasRoomFor before each Write in packets; a later
 * BeginSlice closes the slice before it, and Finish closes the last.
 */
#include "codecs/svq3/slice_writer.h"

namespace svq3 {
namespace {

constexpr u8 kWholeSliceMarker = 1, kPacketMarker = 2, kEndMarker = 0xFF;
constexpr int kLengthSizeShift = 5, kMostLengthBytes = 3;
// Covers what EndSlice may still add: up to 7 bits of alignment and two moved bytes, 23 bits.
constexpr int kPacketReserveBits = 24;

}  // namespace

void SliceWriter::BeginSlice(int firstMacroblock) {
  if (firstMacroblock > 0) EndSlice();
  const bool inPackets = packetPayload_ != 0;
  marker_ = writer_.BitPosition() / 8;
  writer_.Put(inPackets ? kPacketMarker : kWholeSliceMarker, 8);
  writer_.Put(0, 8);  // for the length
  WriteSliceHeader(header_, inPackets ? std::optional(firstMacroblock) : std::nullopt, writer_);
  // Only the first packet pays for its header.
  lastBit_ = (firstMacroblock > 0 ? Bits() : 0) + i64{8} * packetPayload_ - kPacketReserveBits;
  heldQuantiser_ = header_.quantiser;
  sliceIsEmpty_ = true;
}

bool SliceWriter::HasRoomFor(const Macroblock& macroblock) const {
  // Without the test for an empty slice, a macroblock larger than a packet could not be sent at
  // all.
  return packetPayload_ == 0 || sliceIsEmpty_ ||
         Bits() + BitsOf(macroblock, header_, heldQuantiser_) <= lastBit_;
}

int SliceWriter::Write(const Macroblock& macroblock) {
  const i64 before = Bits();
  WriteMacroblock(macroblock, header_, heldQuantiser_, writer_);
  // Follows the writing, which needs the quantiser held before this macroblock.
  if (SendsQuantiser(macroblock, header_)) heldQuantiser_ = macroblock.quantiser;
  sliceIsEmpty_ = false;
  return static_cast<int>(Bits() - before);
}

// A length of more than one byte takes the place of the payload's first bytes, which go to its end.
void SliceWriter::EndSlice() {
  writer_.AlignToByte();
  if (!writer_.Ok()) return;
  const std::span<u8> slice = writer_.Written().subspan(marker_);
  const std::size_t length = slice.size() - 2;
  // A length of 300 takes 2 bytes: 1 goes to slice[1], the byte in slice[2] is appended, and 44
  // takes its place.
  const int lengthBytes = (static_cast<int>(std::bit_width(length)) + 7) / 8;
  sliceTooLong_ |= lengthBytes > kMostLengthBytes;
  slice[0] |= static_cast<u8>(lengthBytes << kLengthSizeShift);
  for (int i = 1; i <= lengthBytes; ++i) {
    if (i > 1) writer_.Put(slice[i], 8);
    slice[i] = static_cast<u8>(length >> 8 * (lengthBytes - i));
  }
}

std::optional<std::size_t> SliceWriter::Finish() {
  EndSlice();
  writer_.Put(kEndMarker, 8);
  while (writer_.BitPosition() % 32 != 0) writer_.Put(0, 8);
  if (!writer_.Ok() || sliceTooLong_) return {};
  return writer_.Written().size();
}

}  // namespace svq3
