#pragma once

#include <array>
#include <span>

#include "codecs/pixels/format.h"
#include "support/status.h"

// A frame of a FLIC animation: a header of 16 bytes that begins with the frame's size, then
// sub-chunks, each with a header of 6 bytes: a u32 size that counts it, and a u16 type. All of it
// is little-endian. Pixels are indices into a palette of 256 colours, of which a frame names only
// those that change.
namespace flic {

constexpr u32 kFrameHeaderBytes = 16;
constexpr u32 kChunkHeaderBytes = 6;
constexpr u16 kFrameMagic = 0xF1FA;  // behind the size; then the number of sub-chunks

enum ChunkType : u16 {
  kNone = 0,
  kPalette256 = 4,  // components of 8 bits
  kWordDelta = 7,
  kPalette64 = 11,  // components of 6 bits
  kByteDelta = 12,
  kBlack = 13,
  kByteRun = 15,
  kLiteral = 16,
};

constexpr bool IsWholeImage(u16 type) {
  return type == kBlack || type == kByteRun || type == kLiteral;
}
constexpr bool IsImage(u16 type) {
  return IsWholeImage(type) || type == kWordDelta || type == kByteDelta;
}
constexpr bool IsPalette(u16 type) { return type == kPalette256 || type == kPalette64; }

struct Frame {
  u32 size;                    // as its header names it; the data may hold less
  ChunkType image;             // kNone: the picture stays
  std::span<const u8> pixels;  // to the frame's end, which alone bounds an image
  ChunkType palette;
  std::span<const u8> colours;
};

// Finds the first image and the first palette. -39 when the frame is shorter than its header or
// a sub-chunk leaves it before the image was found.
Status ReadFrame(std::span<const u8> data, Frame& frame);

using Palette = std::array<pixels::Colour, 256>;

// Takes over the colours that the frame's palette names, and leaves the others. Answers how many
// it named.
std::size_t UpdatePalette(const Frame& frame, Palette& palette);

}  // namespace flic
