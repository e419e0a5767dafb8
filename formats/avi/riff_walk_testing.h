#pragma once

#include <span>
#include <string>
#include <vector>

#include "support/types.h"

// Reads an AVI file as another program would, with no code of the writer. Throws
// std::runtime_error unless all sizes add up, every index entry meets its chunk, and the headers
// count what is there.
namespace riff_walk {

struct Chunk {
  std::string code;
  u32 offset, flags;  // as the index has them
  std::vector<u8> data;
};

struct Stream {
  std::string type, handler;
  u32 scale, rate, length, sampleSize;
  std::vector<u8> format;  // 'strf'
  std::vector<Chunk> chunks;

  u32 FormatField(std::size_t offset, int bytes) const;
  std::vector<u8> Joined() const;
};

struct Avi {
  u32 frameMicroseconds = 0, totalFrames = 0, width = 0, height = 0;
  std::vector<Stream> streams;
};

Avi Walk(std::span<const u8> file);

}  // namespace riff_walk
