#pragma once

#include "codecs/reference_decoding_testing.h"

// A decoder of ITU-T H.263 (1996) with its Annex D that accounts for every bit, to prove the
// compressor with.
namespace reference::h263 {

struct Macroblock {
  static constexpr int kNotCoded = -1;

  int type = kNotCoded;  // 0 inter, 3 intra; 1 and 4 the same with a change of the quantiser
  int quantiser = 0;
  Vector vector;  // in half pels
  int pattern = 0;
  int bits = 0;

  bool Coded() const { return type != kNotCoded; }
  bool Intra() const { return type >= 3; }
};

struct Picture {
  int temporalReference = 0;
  bool predicted = false;
  bool unrestrictedVectors = false;
  int quantiser = 0;
  std::vector<int> groupStarts;  // bytes at which the start codes of groups stand
  std::vector<Macroblock> macroblocks;
  Planes planes;
};

class Decoder {
 public:
  explicit Decoder(InverseTransform transform = CosineSum) : transform_(std::move(transform)) {}

  // Throws Refused, also when a macroblock needs a picture before it and there is none of that
  // size. A predicted picture of intra macroblocks alone needs none.
  const Picture& Decode(std::span<const u8> data);

 private:
  InverseTransform transform_;
  Picture shown_;
};

}  // namespace reference::h263
