/*
 * Codes pictures of palette indices as FLIC frames, each with one image chunk and the first with a
 * palette chunk before it. Both headers are reserved ahead of their contents and filled in once
 * the size behind them is known. The encoder keeps the last picture's pixels, against which the
 * next one is coded as a delta.
 */
#include "formats/flic/flic_encoder.h"

#include <algorithm>
#include <utility>

namespace flic {
namespace {

constexpr u32 kPaletteChunkBytes = kChunkHeaderBytes + 4 + 3 * 256;
// Of an image. Some readers end the animation at a chunk of fewer than ten bytes.
constexpr std::size_t kLeastData = 4;

void WriteChunkHeader(std::size_t size, u16 type, ByteWriter& out) {
  out.Little(static_cast<u32>(size));
  out.Little(type);
}

}  // namespace

// previous_ must be declared before frame_, whose size is taken from it. The buffer holds the
// largest frame, a palette and plain pixels.
FrameEncoder::FrameEncoder(std::size_t width, std::size_t height, const Palette& palette,
                           bool zeroIsBlack)
    : palette_(palette),
      zeroIsBlack_(zeroIsBlack),
      previous_(width * height),
      frame_(kFrameHeaderBytes + kPaletteChunkBytes + kChunkHeaderBytes +
             std::max(previous_.size(), kLeastData)) {}

std::span<const u8> FrameEncoder::Encode(const Picture& picture) {
  ByteWriter out(frame_);
  ByteWriter frameHeader(out.Reserve(kFrameHeaderBytes));
  const bool withPalette = !std::exchange(paletteWritten_, true);
  if (withPalette) WritePalette(out);

  ByteWriter imageHeader(out.Reserve(kChunkHeaderBytes));
  const std::size_t start = out.Position();
  const ChunkType type = WriteImage(picture, out);
  // A literal picture of one pixel gets three zeros, which makes its chunk 6 + 4 = 10 bytes long.
  out.Fill(kLeastData - std::min(kLeastData, out.Position() - start), 0);
  WriteChunkHeader(kChunkHeaderBytes + out.Position() - start, type, imageHeader);

  WriteChunkHeader(out.Position(), kFrameMagic, frameHeader);
  frameHeader.Little<u16>(withPalette ? 2 : 1);
  frameHeader.Fill(frameHeader.Remaining(), 0);
  return out.Written();
}

void FrameEncoder::WritePalette(ByteWriter& out) const {
  constexpr u8 kOnePacketOfAllColours[] = {1, 0, 0, 0};
  WriteChunkHeader(kPaletteChunkBytes, kPalette256, out);
  out.Bytes(kOnePacketOfAllColours);
  for (const pixels::Colour colour : palette_)
    for (const u8 level : {colour.red, colour.green, colour.blue}) out.Little(level);
}

ChunkType FrameEncoder::WriteImage(const Picture& picture, ByteWriter& out) {
  if (zeroIsBlack_ && IsAllZero(picture)) {
    // previous_ is not updated for a black frame, so the next picture may not be a delta against
    // it.
    ForgetPrevious();
    return kBlack;
  }

  // What does not fit here is no shorter than the pixels themselves.
  ByteWriter coded(out.Rest().first(previous_.size() - 1));
  const ChunkType type = std::exchange(previousHolds_, true) ? kWordDelta : kByteRun;
  bool changed = true;
  if (type == kByteRun)
    WriteByteRuns(picture, coded);
  else
    changed = WriteWordDelta(
        picture, {previous_.data(), picture.width, picture.width, picture.height}, coded);

  // Only now may the picture replace the previous one: the delta above was coded against the old
  // pixels, and a literal chunk below is written from the new ones.
  ByteWriter copy(previous_);
  for (std::size_t y = 0; changed && y < picture.height; ++y) copy.Bytes(picture.Row(y));

  if (!coded.Ok()) {
    out.Bytes(previous_);
    return kLiteral;
  }
  out.Reserve(coded.Position());
  return type;
}

}  // namespace flic
