#pragma once

#include <span>

#include "support/byte_writer.h"

// Codes the 8-bit pixels of FLIC frames. A writer that fails has had no room for them.
namespace flic {

struct Picture {
  const u8* first;
  std::size_t rowBytes, width, height;

  std::span<const u8> Row(std::size_t y) const { return {first + y * rowBytes, width}; }
};

bool IsAllZero(const Picture& picture);

// The data of a kByteRun sub-chunk.
void WriteByteRuns(const Picture& picture, ByteWriter& out);

// The data of a kWordDelta sub-chunk, for pictures of one size. Answers whether they differ.
bool WriteWordDelta(const Picture& picture, const Picture& previous, ByteWriter& out);

}  // namespace flic
