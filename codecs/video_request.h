#pragma once

#include <cstdlib>

#include "codecs/compress_request.h"
#include "codecs/macroblocks/source_pixels.h"

// What the shells of the compressors that stand on codecs/macroblocks/ take from a request, and
// what they tell of a frame.

constexpr u8 kKeyFrameSimilarity = 0, kPredictedSimilarity = 0x80, kUnchangedSimilarity = 0xFF;

constexpr bool IsPackedYuv(FourCC format) { return format == 'yuvs' || format == 'yuvu'; }

// Of the description's size, as far as the source map has it. Takes 'yuvs', 'yuvu' and RGB of 16,
// 24 and 32 bits.
inline Status SourcePixelsOf(const FrameCompressRequest& request,
                             macroblocks::SourcePixels& pixels) {
  using enum macroblocks::SourceFormat;
  const PixMap& map = request.source;
  if (map.pixelSize != 16 && map.pixelSize != 24 && map.pixelSize != 32) return kDepthUnsupported;
  if (IsPackedYuv(map.pixelFormat))
    pixels.format = map.pixelFormat == 'yuvs' ? kYuvs : kYuvu;
  else
    pixels.format = map.pixelSize == 32 ? kArgb : map.pixelSize == 24 ? kRgb : kRgb555;

  const MapRows rows = RowsOf(map);
  const ImageFormatDesc& description = DescriptionOf(request.description);
  pixels.bytes = {rows.first, rows.rowBytes};
  pixels.width = std::min<int>(description.width, map.bounds.right - map.bounds.left);
  pixels.height = std::min<int>(description.height, map.bounds.bottom - map.bounds.top);
  if (pixels.width < 1 || pixels.height < 1) return kBadParameter;
  return std::abs(rows.rowBytes) < BytesOfRow(pixels.format, pixels.width) ? kBadParameter
                                                                           : kSuccess;
}
