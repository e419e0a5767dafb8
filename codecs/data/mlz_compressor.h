#pragma once

#include <optional>

#include "codecs/data/mlz_match_finder.h"

namespace mlz {

struct Compressed {
  u32 size = 0;
  // How many bytes a buffer must be longer than the source for expanding in place: with the stream
  // at its end and the output growing from its start, no byte is overwritten before it is read.
  u32 extra = 0;
};

class Compressor {
 public:
  // Nothing when the stream would be longer than the source or than the destination.
  std::optional<Compressed> Compress(std::span<const u8> source, std::span<u8> destination);

 private:
  MatchFinder finder_;
};

}  // namespace mlz
