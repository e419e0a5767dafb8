#pragma once

#include "support/types.h"

namespace exporting {

// Where the frames of a track lie in the file, and which of them form a chunk.
class ChunkRules {
 public:
  // Without a limit in bytes, the duration limits a chunk and nothing is aligned.
  struct Limits {
    i32 duration = 0;
    u32 bytes = 0;
    u32 alignment = 0;
  };

  ChunkRules() = default;
  explicit ChunkRules(Limits limits) : limits_(limits) {}

  // Where a frame goes when the file ends there: at the end, or behind padding.
  i64 Place(i64 fileEnd, u32 size) {
    const bool fits = limits_.bytes == 0 || runBytes_ + size <= limits_.bytes;
    if (!fits || fileEnd != runEnd_) runBytes_ = 0;
    i64 offset = fileEnd;
    if (runBytes_ == 0 && limits_.bytes != 0 && limits_.alignment != 0)
      offset += (limits_.alignment - offset % limits_.alignment) % limits_.alignment;
    runBytes_ += size;
    runEnd_ = offset + size;
    return offset;
  }

  // Counts a frame into the open chunk; true when it begins a new one instead.
  bool BeginsChunk(i64 offset, u32 size, i64 duration) {
    const bool begins =
        offset != chunkEnd_ || (limits_.bytes != 0 ? chunkBytes_ + size > limits_.bytes
                                                   : chunkDuration_ + duration > limits_.duration);
    if (begins) chunkBytes_ = chunkDuration_ = 0;
    chunkBytes_ += size;
    chunkDuration_ += duration;
    chunkEnd_ = offset + size;
    return begins;
  }

 private:
  Limits limits_;
  i64 runBytes_ = 0, runEnd_ = -1;
  i64 chunkBytes_ = 0, chunkDuration_ = 0, chunkEnd_ = -1;
};

}  // namespace exporting
