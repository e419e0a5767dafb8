#pragma once

#include <span>

#include "formats/avi/avi_format.h"

namespace avi {

// Rows of an uncompressed frame have a multiple of 4 bytes. Answers the frame itself, or a copy in
// `room` whose rows are cut or filled up to that; nothing for a frame that is too short.
std::span<const u8> WithAlignedRows(std::span<const u8> frame, const VideoStream& video,
                                    std::vector<u8>& room);

}  // namespace avi
