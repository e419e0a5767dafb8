#pragma once

#include <span>
#include <vector>

#include "support/types.h"

// Expands MLZ streams, for tests: written from the table of tokens, one byte at a time.
namespace mlz {

// Expands in place: the stream lies at the end of the buffer and the output grows from its start.
// Answers the size of the output; 0 when the stream is damaged or overwritten before it was read.
inline std::size_t ExpandInPlace(std::span<u8> buffer, std::size_t streamSize) {
  std::size_t read = buffer.size() - streamSize, written = 0;
  while (read < buffer.size()) {
    const int first = buffer[read++];
    const std::size_t more = first & 0x80 ? (first & 0x7F) + 1 : first & 0x40 ? 2 : 1;
    if (more > buffer.size() - read) return 0;
    if (first & 0x80) {
      for (std::size_t i = 0; i < more; ++i) buffer[written++] = buffer[read++];
    } else {
      int length = (first >> 2 & 15) + 3;
      std::size_t distance = ((first & 3) << 8 | buffer[read]) + 1;
      if (first & 0x40) {
        length = (first & 63) + 4;
        distance = (buffer[read] << 8 | buffer[read + 1]) + 1;
      }
      read += more;
      if (distance > written || written + length > read) return 0;
      for (; length > 0; --length, ++written) buffer[written] = buffer[written - distance];
    }
    if (written > read) return 0;
  }
  return written;
}

}  // namespace mlz
