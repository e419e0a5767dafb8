#pragma once

#include <optional>

#include "codecs/reference_decoding_testing.h"

// A decoder of 'cvid' that accounts for every byte, to prove the compressor with.
namespace reference::vq {

struct Entry {
  std::array<u8, 4> luma{};  // or indices of colours
  i8 u = 0, v = 0;           // 0 in entries of four bytes

  bool operator==(const Entry&) const = default;
};

// An entry has no value until it is sent.
using Codebook = std::array<std::optional<Entry>, 256>;

struct Strip {
  int type = 0, height = 0;
  std::array<int, 3> chunkTypes{};
  Codebook detail, smooth;  // as the strip leaves them
};

enum class BlockKind { kSkipped, kSmooth, kDetail };

struct Pixel {
  u8 y = 0;
  i8 u = 0, v = 0;

  std::array<u8, 3> Rgb() const;
  bool operator==(const Pixel&) const = default;
};

struct Picture {
  bool keyFrame = false;
  int width = 0, height = 0;
  std::vector<Strip> strips;
  std::vector<BlockKind> blocks;  // row by row over the whole picture
  std::vector<Pixel> pixels;
};

class Decoder {
 public:
  // Throws Refused. A key frame is decoded without a look at what came before it.
  const Picture& Decode(std::span<const u8> data);

 private:
  Picture shown_;
};

}  // namespace reference::vq
