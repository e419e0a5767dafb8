#include "codecs/audio/real_fft.h"

#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "support/avx2.h"

// N real samples are transformed as N/2 complex ones, by Stockham's passes: these go back and forth
// between two arrays and need no reordering at the end. Real and imaginary parts lie apart, so that
// every loop works on whole vectors.
namespace audio {
namespace {

struct Complex {
  f32 re, im;

  friend Complex operator+(Complex a, Complex b) { return {a.re + b.re, a.im + b.im}; }
  friend Complex operator-(Complex a, Complex b) { return {a.re - b.re, a.im - b.im}; }
  friend Complex operator*(Complex a, Complex b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
  }
  friend Complex operator*(Complex a, f32 factor) { return {a.re * factor, a.im * factor}; }
  Complex TimesI() const { return {-im, re}; }
  Complex Conjugate() const { return {re, -im}; }
};

template <class Part>
struct Parts {
  Part* re;
  Part* im;

  Complex operator[](int i) const { return {re[i], im[i]}; }
  void Set(int i, Complex value) const { re[i] = value.re, im[i] = value.im; }
  Parts Swapped() const { return {im, re}; }
};
using Array = Parts<f32>;

// Half a turn of exp(-2 pi i k / n) for each power of two n: that of n begins at entry n/2.
struct Roots {
  std::array<f32, RealFft::kMostSamples> re{}, im{};

  Roots() {
    for (int half = 1; half < RealFft::kMostSamples; half *= 2)
      for (int k = 0; k < half; ++k) {
        re[half + k] = static_cast<f32>(std::cos(std::numbers::pi * k / half));
        im[half + k] = static_cast<f32>(-std::sin(std::numbers::pi * k / half));
      }
  }
};

Parts<const f32> RootsOf(int n) {
  static const Roots roots;
  return {&roots.re[n / 2], &roots.im[n / 2]};
}

// Splits each of `stride` interleaved transforms of n values into four of n/4.
template <int kKnownStride = 0>
void SplitInFour(int n, int anyStride, Array from, Array to) {
  const int stride = kKnownStride ? kKnownStride : anyStride;
  const Parts<const f32> single = RootsOf(n), twice = RootsOf(n / 2);
  const int butterflies = n / 4, quarter = butterflies * stride;
#pragma GCC ivdep
  for (int p = 0; p < butterflies; ++p) {
    const Complex w1 = single[p], w2 = twice[p], w3 = w1 * w2;
#pragma GCC ivdep
    for (int q = 0; q < stride; ++q) {
      const int in = p * stride + q, out = 4 * p * stride + q;
      const Complex a = from[in], b = from[in + quarter];
      const Complex c = from[in + 2 * quarter], d = from[in + 3 * quarter];
      to.Set(out, (a + c) + (b + d));
      to.Set(out + stride, ((a - c) - (b - d).TimesI()) * w1);
      to.Set(out + 2 * stride, ((a + c) - (b + d)) * w2);
      to.Set(out + 3 * stride, ((a - c) + (b - d).TimesI()) * w3);
    }
  }
}

void TransformPairs(int pairs, Array values) {
#pragma GCC ivdep
  for (int q = 0; q < pairs; ++q) {
    const Complex a = values[q], b = values[q + pairs];
    values.Set(q, a + b);
    values.Set(q + pairs, a - b);
  }
}

// Answers the array in which the result came to lie.
Array TransformComplex(int size, Array values, Array spare) {
  int n = size;
  for (; n >= 4; n /= 4, std::swap(values, spare)) {
    // Strides shorter than a vector must be known to the compiler.
    if (n == size)
      SplitInFour<1>(n, 1, values, spare);
    else if (n == size / 4)
      SplitInFour<4>(n, 4, values, spare);
    else
      SplitInFour(n, size / n, values, spare);
  }
  if (n == 2) TransformPairs(size / 2, values);
  return values;
}

// Turns the transform of even + i odd samples into that of the real ones, or back; all but bin 0.
template <bool kBack>
void Untangle(int size, Array from, Array to, f32 scale) {
  const Parts<const f32> roots = RootsOf(2 * size);
#pragma GCC ivdep
  for (int k = 1; k < size; ++k) {
    const Complex a = from[k], b = from[size - k].Conjugate();
    const Complex turned = ((a - b) * (kBack ? roots[k].Conjugate() : roots[k])).TimesI();
    to.Set(k, (kBack ? a + b + turned : a + b - turned) * scale);
  }
}

Array ArrayAt(f32* memory, int size) { return {memory, memory + size}; }

}  // namespace

void RealFft::Forward(std::span<const f32> samples, HalfSpectrum spectrum) {
  const auto transform = [](const f32* samples, int size, Array spectrum, f32* scratch) {
    const Array pairs = ArrayAt(scratch, size);
#pragma GCC ivdep
    for (int t = 0; t < size; ++t) pairs.Set(t, {samples[2 * t], samples[2 * t + 1]});
    const Array z = TransformComplex(size, pairs, ArrayAt(scratch + 2 * size, size));
    const f32 scale = 0.5f / static_cast<f32>(size);
    spectrum.Set(0, Complex{z.re[0] + z.im[0], z.re[0] - z.im[0]} * scale);
    Untangle<false>(size, z, spectrum, scale / 2);
  };
  RunVectorized(transform, samples.data(), static_cast<int>(samples.size() / 2),
                Array{spectrum.re, spectrum.im}, scratch_.data());
}

void RealFft::AddInverse(HalfSpectrum spectrum, std::span<f32> samples) {
  const auto transform = [](Array spectrum, f32* samples, int size, f32* scratch) {
    const Array z = ArrayAt(scratch, size);
    z.Set(0, {spectrum.re[0] + spectrum.im[0], spectrum.re[0] - spectrum.im[0]});
    Untangle<true>(size, spectrum, z, 1);
    // Swapping the parts before and after makes a transform its own inverse.
    const Array pairs =
        TransformComplex(size, z.Swapped(), ArrayAt(scratch + 2 * size, size)).Swapped();
#pragma GCC ivdep
    for (int t = 0; t < size; ++t) {
      samples[2 * t] += pairs.re[t];
      samples[2 * t + 1] += pairs.im[t];
    }
  };
  RunVectorized(transform, Array{spectrum.re, spectrum.im}, samples.data(),
                static_cast<int>(samples.size() / 2), scratch_.data());
}

}  // namespace audio
