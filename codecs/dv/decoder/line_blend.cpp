/*
 * Smooths a picture in place, from top to bottom. Three buffers hold unblended lines, so a line
 * already overwritten still counts with its old value for the next one. At the top and bottom the
 * edge line stands in for its missing neighbour.
 */
#include "codecs/dv/decoder/line_blend.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "codecs/dv/frame_layout.h"

namespace dv {
namespace {

using Line = std::array<u32, kPictureWidth>;

// The bytes of four that are not alpha.
constexpr u32 ColourMask(PixelFormat format) {
  // Alpha is byte 3 here, the top byte of a little-endian word.
  if (format == PixelFormat::kV408) return 0x00FFFFFF;
  if (format == PixelFormat::kR408) return 0xFFFFFF00;
  return 0xFFFFFFFF;
}

// All four bytes at once, each term truncated for itself.
constexpr u32 Blend(u32 above, u32 line, u32 below) {
  // The masks drop the bits that a shift brings in from the next byte. The sum is at most 63 + 63
  // + 127 = 253, so no byte carries into another.
  return (above >> 2 & 0x3F3F3F3F) + (below >> 2 & 0x3F3F3F3F) + (line >> 1 & 0x7F7F7F7F);
}

}  // namespace

void BlendLines(PixelFormat format, Picture picture, int width, int height) {
  const std::size_t words =
      std::min<std::size_t>(width * BytesPerPixel(format) / sizeof(u32), kPictureWidth);
  const std::size_t lineBytes = words * sizeof(u32);
  if (height <= 0 || !picture.Holds(height, lineBytes)) return;

  const u32 mask = ColourMask(format);
  Line above, line, below;
  const auto read = [&](int number, Line& into) {
    const int held = std::min(number, height - 1);
    std::memcpy(into.data(), &picture.bytes[held * picture.rowBytes], lineBytes);
  };
  read(0, above);
  read(0, line);
  for (int y = 0; y < height; ++y) {
    read(y + 1, below);
    Line blended;
    for (std::size_t i = 0; i < words; ++i)
      blended[i] = (Blend(above[i], line[i], below[i]) & mask) | (line[i] & ~mask);
    std::memcpy(&picture.bytes[y * picture.rowBytes], blended.data(), lineBytes);
    above = line;
    line = below;
  }
}

}  // namespace dv
