/*
 * Lays out a frame header and its chunks in one vector, with sizes that match the contents; tests
 * damage the result themselves.
 */
#pragma once

#include <vector>

#include "support/byte_writer.h"

// Builds FLIC frames for tests.
namespace flic {

struct TestChunk {
  u16 type;
  std::vector<u8> content;
};

inline std::vector<u8> FrameBytes(const std::vector<TestChunk>& chunks) {
  // The sum comes first because the writer fills a vector of fixed size. An empty chunk still
  // counts 6, so a frame with one has 22 bytes.
  std::size_t size = 16;
  for (const TestChunk& chunk : chunks) size += 6 + chunk.content.size();
  std::vector<u8> bytes(size);
  ByteWriter writer(bytes);
  writer.Little(static_cast<u32>(size));
  writer.Little<u16>(0xF1FA);
  writer.Little(static_cast<u16>(chunks.size()));
  writer.Fill(8, 0);
  for (const TestChunk& chunk : chunks) {
    writer.Little(static_cast<u32>(6 + chunk.content.size()));
    writer.Little(chunk.type);
    writer.Bytes(chunk.content);
  }
  return bytes;
}

}  // namespace flic
