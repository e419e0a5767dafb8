#pragma once

#include <vector>

#include "codecs/flic/flic_frame.h"
#include "formats/flic/flic_rows.h"

namespace flic {

// Turns the pictures of one animation, of one size and one palette, into its frames.
class FrameEncoder {
 public:
  // Pictures of nothing but index 0 become black frames only where that index is meant as black.
  FrameEncoder(std::size_t width, std::size_t height, const Palette& palette, bool zeroIsBlack);

  // A whole frame, which lasts until the next call. The first one carries the palette.
  std::span<const u8> Encode(const Picture& picture);

  // The next picture is coded without the one before it.
  void ForgetPrevious() { previousHolds_ = false; }

 private:
  void WritePalette(ByteWriter& out) const;
  ChunkType WriteImage(const Picture& picture, ByteWriter& out);

  const Palette palette_;
  const bool zeroIsBlack_;
  bool paletteWritten_ = false, previousHolds_ = false;
  std::vector<u8> previous_, frame_;
};

}  // namespace flic
