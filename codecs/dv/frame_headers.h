#pragma once

#include <span>

#include "codecs/dv/frame_layout.h"

namespace dv {

struct PictureFlags {
  bool progressive;
  bool wide;  // 16:9
};

// Writes everything of a compressed frame but its video blocks: header, subcode and VAUX blocks,
// and audio blocks without sound. The frame counter runs from 0 to 11.
void WriteFrameHeaders(std::span<u8> frame, Variant variant, PictureFlags flags, int frameCounter);

}  // namespace dv
