#pragma once

#include <optional>
#include <span>

#include "support/byte_order.h"

// An 'rpza' frame is a header of 4 bytes, then the elements of its block rows. A block is 4x4
// pixels; a picture that does not fill its last blocks is padded. An element's first byte tells
// what it is:
//   0x80 + n - 1  skip run: n blocks keep what the previous frame left there
//   0xA0 + n - 1  single-colour run: a colour word for n blocks
//   0xC0 + n - 1  four-colour run: colour words A and B, then 4 index bytes for each of n blocks
//   below 0x80    one block: colour words A and B, where bit 15 of B tells a four-colour block
//                 (4 index bytes follow) from one of sixteen colours (14 words follow)
// Colour words are big-endian, five bits each of red, green and blue from bit 14 down.
namespace rpza {

enum Element : u8 { kSkipRun = 0x80, kSingleColourRun = 0xA0, kFourColourRun = 0xC0 };

constexpr int kLongestRun = 32;
constexpr int kHeaderBytes = 4;
constexpr int kLargestBlockBytes = 32;

constexpr int WholeBlocks(int pixels) { return (pixels + 3) >> 2; }

constexpr int RunLength(u8 firstByte) { return (firstByte & 0x1F) + 1; }

// The size that a frame's header names, itself included; 0 when it names none and the frame has to
// be measured row by row.
u32 FrameSize(std::span<const u8, kHeaderBytes> header);

// Names a size of 0 when a frame is too large for the header's 24 bits.
void StoreFrameHeader(std::span<u8, kHeaderBytes> header, std::size_t frameSize);

// The bytes of the block row that begins the data, or nothing when the data ends before the row.
std::optional<std::size_t> MeasureBlockRow(std::span<const u8> data, int blocksAcross);

}  // namespace rpza
