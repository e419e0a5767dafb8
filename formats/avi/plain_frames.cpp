/*
 * Brings the rows of an uncompressed frame to the length that AVI needs. The answer points into
 * `frame` or `room`, so it lasts only while these stay unchanged.
 */
#include "formats/avi/plain_frames.h"

#include <algorithm>

namespace avi {

std::span<const u8> WithAlignedRows(std::span<const u8> frame, const VideoStream& video,
                                    std::vector<u8>& room) {
  if (video.width <= 0 || video.height <= 0) return {};
  const std::size_t rows = video.height, given = frame.size() / rows;
  const std::size_t used = (std::size_t{video.BitCount()} * video.width + 7) / 8;
  // At 24 bits, 3 pixels use 9 bytes, which become 12.
  const std::size_t aligned = (used + 3) / 4 * 4;
  if (given < used) return {};
  if (given == aligned) return frame.first(rows * aligned);

  room.assign(rows * aligned, 0);
  for (std::size_t row = 0; row < rows; ++row)
    std::ranges::copy(frame.subspan(row * given, used), room.begin() + row * aligned);
  return room;
}

}  // namespace avi
