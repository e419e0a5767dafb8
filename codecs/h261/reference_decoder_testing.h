#pragma once

#include "codecs/reference_decoding_testing.h"

// A decoder of ITU-T H.261 that accounts for every bit, to prove the compressor with.
namespace reference::h261 {

struct Macroblock {
  static constexpr int kNotTransmitted = -1;

  int type = kNotTransmitted;  // 0 to 9, in the order of the standard's Table 2
  int quantiser = 0;
  Vector vector;
  int pattern = 0;
  int bits = 0;

  bool Transmitted() const { return type != kNotTransmitted; }
  bool Intra() const { return type == 0 || type == 1; }
};

struct Picture {
  int leadingZeros = 0;  // bits before the start code
  int temporalReference = 0;
  std::vector<Macroblock> macroblocks;  // row by row over the whole picture
  Planes planes;
};

class Decoder {
 public:
  explicit Decoder(InverseTransform transform = CosineSum) : transform_(std::move(transform)) {}

  // Takes one picture with its closing start code and the zeros behind it. Throws Refused, also
  // when a macroblock needs a picture before it and there is none of that size.
  const Picture& Decode(std::span<const u8> data);

 private:
  InverseTransform transform_;
  Picture shown_;
};

}  // namespace reference::h261
