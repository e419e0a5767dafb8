#pragma once

#include "codecs/reference_decoding_testing.h"

// A decoder of SVQ3 that accounts for every bit, to prove the compressor with.
namespace reference::svq3 {

struct Sequence {
  int width = 0, height = 0;
  bool thirdPel = false;
};

struct Macroblock {
  enum Kind { kSkipped, kInter, kIntra4x4, kIntra16x16, kRefresh };

  Kind kind = kSkipped;
  int type = 0;   // as it was sent
  int unit = 6;   // of its vectors, in sixths of a pel
  Vector vector;  // of its first partition, in sixths
  int pattern = 0, quantiser = 0, bits = 0;
};

struct Slice {
  int firstMacroblock, bytes;  // marker and length are counted
};

struct Picture {
  bool keyFrame = false, adaptive = false;
  int number = 0, quantiser = 0;
  std::vector<Slice> slices;
  std::vector<Macroblock> macroblocks;
  Planes planes;  // in whole macroblocks
};

// All three throw Refused.
std::span<const u8> HeaderInExtension(std::span<const u8> extension);

class Decoder {
 public:
  explicit Decoder(std::span<const u8> header);

  const Sequence& Header() const { return sequence_; }
  // A frame without bytes was skipped: the picture before it stays.
  const Picture& Decode(std::span<const u8> data);

 private:
  Sequence sequence_;
  Picture shown_;
};

}  // namespace reference::svq3
