/*
 * Finds the image and the palette among a frame's sub-chunks without copying them, then applies
 * the palette's changes to one that the caller keeps. ReadFrame must come first, and its data must
 * stay alive, as the frame points into it.
 */
#include "codecs/flic/flic_frame.h"

#include <algorithm>

#include "support/byte_reader.h"

namespace flic {

Status ReadFrame(std::span<const u8> data, Frame& frame) {
  frame = {};
  frame.size = ByteReader(data).Little<u32>();
  data = data.first(std::min<std::size_t>(data.size(), frame.size));
  if (data.size() < kFrameHeaderBytes) return kEndOfData;

  ByteReader reader(data);
  reader.Skip(kFrameHeaderBytes);
  while (reader.Remaining() >= kChunkHeaderBytes) {
    const std::size_t start = reader.Position();
    const u32 size = reader.Little<u32>();
    const u16 type = reader.Little<u16>();
    const std::span<const u8> content = data.subspan(reader.Position());
    if (IsImage(type) && frame.image == kNone) {
      frame.image = static_cast<ChunkType>(type);
      frame.pixels = content;
    } else if (IsPalette(type) && frame.palette == kNone) {
      frame.palette = static_cast<ChunkType>(type);
      // Raising size to 6 first keeps the unsigned difference from wrapping: a size of 4 gives no
      // colours.
      frame.colours = content.first(std::min<std::size_t>(
          content.size(), std::max(size, kChunkHeaderBytes) - kChunkHeaderBytes));
    }
    // Seeking by 0 would read the same header for ever.
    if (size == 0) break;
    if (size > data.size() - start) return frame.image == kNone ? kEndOfData : kSuccess;
    reader.Seek(start + size);
  }
  return kSuccess;
}

std::size_t UpdatePalette(const Frame& frame, Palette& palette) {
  ByteReader reader(frame.colours);
  // Repeating the top bits at the bottom stretches 6 bits over the full range: 63 becomes 252 | 3
  // = 255, and 32 becomes 128 | 2 = 130.
  const auto widen = [&](u8 level) -> u8 {
    return frame.palette == kPalette64 ? level << 2 | level >> 4 : level;
  };
  std::size_t index = 0, named = 0;
  for (int packets = reader.Little<u16>(); packets > 0; --packets) {
    // The skip counts from behind the last colour named, not from 0.
    index += reader.Little<u8>();
    const int count = reader.Little<u8>();
    for (int i = 0; i < (count == 0 ? 256 : count); ++i, ++index, ++named) {
      const std::span<const u8> levels = reader.Take(3);
      if (levels.empty() || index >= palette.size()) return named;
      palette[index] = {255, widen(levels[0]), widen(levels[1]), widen(levels[2])};
    }
  }
  return named;
}

}  // namespace flic
