#pragma once

#include <functional>
#include <span>

#include "formats/avi/headers.h"
#include "support/status.h"

namespace avi {

// Lays chunks into a file, and at the end their index and the headers. Data with which the file
// would outgrow its 32-bit sizes are refused: kFileTooLarge. Throws std::bad_alloc.
class FileWriter {
 public:
  using WriteAt = std::function<Status(i64 offset, std::span<const u8> data)>;

  // Of the streams only the counts may change until Finish.
  FileWriter(WriteAt write, Streams streams);

  // The data of a chunk may come in pieces. Flags are a set of IndexFlag.
  Status Append(std::span<const u8> data);
  Status EndChunk(FourCC code, u32 flags);
  Status AddChunk(FourCC code, u32 flags, std::span<const u8> data);

  Status Finish();

 private:
  const WriteAt write_;
  const Streams streams_;
  const u32 dataBegin_;
  u32 chunkBegin_;
  u32 chunkBytes_ = 0;
  std::vector<u8> index_;  // with room for its own code and size
};

}  // namespace avi
