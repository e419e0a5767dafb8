#include "codecs/raw/raw_rgb_order.h"

#include <algorithm>

#include "codecs/pixels/pixel_bytes.h"

namespace raw {

bool TranscodeRgbuToRaw(std::span<const u8> frame, const RawFrameLayout& layout,
                        std::span<u8> output) {
  if (layout.width < 0 || layout.height <= 0) return false;
  const std::size_t width = layout.width, height = layout.height;
  const std::size_t rowBytes = frame.size() / height;
  const int depth = layout.depth > 32 ? layout.depth - 32 : layout.depth;
  const u64 pixelBytes = std::max(depth, 0) / 8;
  if (rowBytes == 0 || rowBytes < pixelBytes * width) return false;

  // At other depths only the rows change places.
  const bool reversed = layout.depth == 16 || layout.depth == 24 || layout.depth == 32;
  const std::size_t turned = reversed ? pixelBytes * width : 0;
  for (std::size_t row = 0; row < height; ++row) {
    const auto from = frame.subspan((height - 1 - row) * rowBytes, rowBytes);
    const auto to = output.subspan(row * rowBytes, rowBytes);
    if (reversed) pixels::ReversePixelBytes(from.first(turned), pixelBytes, to.first(turned));
    std::copy(from.begin() + turned, from.end(), to.begin() + turned);
  }
  // What follows the last full row belongs to no picture and stays where it is.
  std::copy(frame.begin() + height * rowBytes, frame.end(), output.begin() + height * rowBytes);
  return true;
}

}  // namespace raw
