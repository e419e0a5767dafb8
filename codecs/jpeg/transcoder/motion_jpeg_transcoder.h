#pragma once

#include "codecs/jpeg/motion_jpeg_field.h"

namespace jpeg {

// Both formats of Motion-JPEG hold the same coded pixels in another wrapping. These convert a frame
// without decoding it and answer the bytes written, or nothing when the frame is damaged or does
// not fit. Twice the frame's size is room enough.

std::optional<std::size_t> TranscodeMjpegBToA(std::span<const u8> frame, FieldSizes sizes,
                                              std::span<u8> output);
std::optional<std::size_t> TranscodeMjpegAToB(std::span<const u8> frame, std::span<u8> output);

}  // namespace jpeg
