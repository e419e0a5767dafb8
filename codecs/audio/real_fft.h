#pragma once

#include <span>
#include <vector>

#include "support/types.h"

namespace audio {

// Bins 0 to N/2 - 1 of the transform of N real samples. Bin 0 has no imaginary part; in its place
// stands bin N/2, which has none either.
struct HalfSpectrum {
  f32* re;
  f32* im;
};

// Fourier transforms of real samples, whose number N is a power of two from 2 to kMostSamples.
// They allocate nothing. The tables are shared; an object is the scratch memory of one thread.
class RealFft {
 public:
  static constexpr int kMostSamples = 8192;

  explicit RealFft(int mostSamples) : scratch_(2 * mostSamples) {}

  // X[k] = 1/N sum of x[t] exp(-2 pi i k t / N).
  void Forward(std::span<const f32> samples, HalfSpectrum spectrum);

  // Adds to the samples those whose spectrum this is.
  void AddInverse(HalfSpectrum spectrum, std::span<f32> samples);

 private:
  std::vector<f32> scratch_;
};

}  // namespace audio
