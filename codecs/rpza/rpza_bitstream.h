#pragma once

#include <array>
#include <optional>
#include <span>

#include "codecs/frame_data.h"
#include "codecs/whole_blocks.h"
#include "support/byte_reader.h"

// An 'rpza' frame is a header of 4 bytes, then the elements of its block rows. A block is 4x4
// pixels; a picture that does not fill its last blocks is padded. An element's first byte tells
// what it is:
//   0x80 + n - 1  skip run: n blocks keep what the previous frame left there
//   0xA0 + n - 1  single-colour run: a colour word for n blocks
//   0xC0 + n - 1  four-colour run: colour words A and B, then 4 index bytes for each of n blocks
//   below 0x80    one block: colour words A and B, where bit 15 of B tells a four-colour block
//                 (4 index bytes follow) from one of sixteen colours (14 words follow)
// Colour words are big-endian, five bits each of red, green and blue from bit 14 down. An index
// byte holds a row of four, the leftmost on top: 0 is B, 3 is A, 1 and 2 lie between.
namespace rpza {

constexpr u8 kSkipRun = 0x80;
constexpr u8 kSingleColourRun = 0xA0;

constexpr int kLongestRun = 32;
constexpr int kHeaderBytes = 4;
constexpr int kLargestBlockBytes = 32;

struct Element {
  enum Kind { kSkip, kSingleColour, kFourColours, kSixteenColours, kUnknown } kind;
  int blocks;
  std::span<const u8> colours;  // one, two or sixteen colour words
  std::span<const u8> indices;  // four bytes for each four-colour block
};

// The element that comes next. The reader fails when the data ends inside it. Of an unknown element
// only the first byte is taken, since nothing tells its length.
inline Element TakeElement(ByteReader& reader) {
  const std::size_t start = reader.Position();
  const u8 first = reader.Big<u8>();
  const int run = (first & 0x1F) + 1;
  switch (first & 0xE0) {
    case 0x80:
      return {Element::kSkip, run, {}, {}};
    case 0xA0:
      return {Element::kSingleColour, run, reader.Take(2), {}};
    case 0xC0: {
      const std::span<const u8> colours = reader.Take(4);
      return {Element::kFourColours, run, colours, reader.Take(4 * run)};
    }
    case 0xE0:
      return {Element::kUnknown, 0, {}, {}};
  }
  reader.Seek(start);
  const std::span<const u8> colours = reader.Take(4);
  if (colours.empty()) return {};
  if (colours[2] & 0x80) return {Element::kFourColours, 1, colours, reader.Take(4)};
  reader.Seek(start);
  return {Element::kSixteenColours, 1, reader.Take(32), {}};
}

using Header = std::array<u8, kHeaderBytes>;

// The size that a frame's header names, itself included; 0 when it names none and the frame has to
// be measured row by row.
u32 FrameSize(const Header& header);

// Names a size of 0 when a frame is too large for the header's 24 bits.
void StoreFrameHeader(std::span<u8, kHeaderBytes> header, std::size_t frameSize);

// The bytes of the block row that begins the data, or nothing when the data ends before the row.
std::optional<std::size_t> MeasureBlockRow(std::span<const u8> data, int blocksAcross);

// Reads the header and moves past it. -8966 when it can't be loaded, -8969 when the frame is
// shorter.
Status TakeHeader(FrameData& data, Header& header);

// Moves past whole block rows. False when they can't be loaded, when the data ends before them, or
// when the frame's header says that its rows are of another kind.
bool SkipBlockRows(const Header& header, FrameData& data, int blocksAcross, int blockRows);

}  // namespace rpza
