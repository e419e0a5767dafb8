#pragma once

#include <optional>
#include <span>

#include "standin/drawing/pixel_maps.h"

// Frames that are rows of pixels: 'raw ' in the format that its depth names, and those whose codec
// type is a pixel format.

// Those of them that the host has a decoder for.
constexpr bool IsPlainCodec(FourCC type) {
  return type == 'raw ' || type == 'BGRA' || type == '2vuy' || type == 'yuvs';
}

// 0 for a description of other frames.
FourCC PixelFormatOf(ImageDescHandle description);

// A map over the frame's own bytes. Rows are as far apart as 'rowb' says, or else as the bytes
// allow. kCodecCannotDo for a compressed description, kDamagedData when bytes are missing.
Status MapFrame(ImageDescHandle description, std::span<const u8> frame,
                std::optional<PixelStore>& pixels);
