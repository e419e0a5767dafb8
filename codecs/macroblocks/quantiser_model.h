#pragma once

#include <span>

#include "support/types.h"

namespace macroblocks {

// Shares a picture's bits out among its macroblocks. It expects one of activity s, quantised in
// steps of Q, to take 256 (K s^2 / Q^2 + C) bits, and learns K and C from those that are coded.
class QuantiserModel {
 public:
  // What one picture hands on to the next.
  struct Parameters {
    f32 texture = 0.5f;  // K
    f32 overhead = 0;    // C
  };

  struct Plan {
    std::span<const u16> activities;  // of all macroblocks in coding order; read until the end
    f64 bits = 0;                     // for all that follows the picture's header
    f64 bitsPerSample = 0;            // what the data rate gives a frame's luma; above 0
    int zeroOverheadSamples = 0;      // how many samples of 0 the mean of C begins with
  };

  QuantiserModel(Parameters learned, const Plan& plan);

  // For the macroblock that comes next, 1 to 31.
  int Quantiser() const { return quantiser_; }

  // After each macroblock, coded or not: all its bits, and those of its coefficients among them.
  void AfterMacroblock(int quantiser, int bits, int textureBits);
  // Bits between macroblocks. The next quantiser stays as it was.
  void Spend(int bits) { bitsLeft_ -= bits; }

  Parameters Learned() const { return {texture_.value, overhead_.value}; }

 private:
  // Moves from its start toward the mean of the picture's samples as the picture gets done.
  struct Estimate {
    f32 start;
    int count;
    f32 sum = 0, value = start;

    void Add(f64 sample, f64 done);
  };

  f32 Weight(int activity) const;
  int NextQuantiser() const;

  std::span<const u16> activities_;
  std::size_t next_ = 0;
  f64 bitsPerSample_, bitsLeft_;
  f32 weightedActivityLeft_ = 0;
  Estimate texture_, overhead_;
  int quantiser_;
};

}  // namespace macroblocks
