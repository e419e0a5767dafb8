#pragma once

#include <zlib.h>

#include <span>

#include "support/status.h"

namespace zlib {

// One zlib stream at the default level, for compressing buffers whole or a stream in steps. zlib
// keeps the address of its record, so a compressor stays where it was made.
class Compressor {
 public:
  Compressor() = default;
  ~Compressor() { deflateEnd(&stream_); }
  Compressor(const Compressor&) = delete;
  Compressor& operator=(const Compressor&) = delete;

  Status Open();  // comes first

  // Compresses the whole source. -50 when the destination is too small.
  Status Compress(std::span<const u8> source, std::span<u8> destination, u32& compressedSize);

  // What is left to read and to write, moved on by each step. The caller supplies more of either
  // between the steps.
  struct Buffers {
    const u8* input = nullptr;
    u32 inputSize = 0;
    u32 inputTotal = 0;
    u8* output = nullptr;
    u32 outputSize = 0;
    u32 outputTotal = 0;
  };

  // finish says that no more input will come; the stream is complete when done turns true, and the
  // next step begins another one.
  Status CompressPartial(Buffers& buffers, bool finish, bool& done);

 private:
  enum class Progress { kNone, kInSteps, kSpent };

  Status BeginStream(Progress next);

  z_stream stream_{};
  Progress progress_ = Progress::kNone;
};

}  // namespace zlib
