#pragma once

#include <array>

#include "support/types.h"

// The one-dimensional transforms, on numbers or on vectors of them. Every float operation is
// rounded by itself, in the order written: that gives the same bytes on every processor, as long as
// no build allows fused multiply-add or fast-math.
namespace macroblocks {

// kCn = cos(n pi / 16) / 2
constexpr f32 kC1 = 0.49039263f, kC2 = 0.46193975f, kC3 = 0.4157348f, kC4 = 0.35355338f,
              kC5 = 0.27778512f, kC6 = 0.19134171f, kC7 = 0.09754516f;
constexpr f32 kC6ByC2 = 0.41421357f, kC3ByC1 = 0.84775907f, kC5ByC1 = 0.56645447f,
              kC7ByC1 = 0.19891237f;

// The sums and differences of values that mirror each other, in two rounds.
template <class T>
struct Folded {
  [[gnu::always_inline]] explicit Folded(const T (&x)[8])
      : odd{x[0] - x[7], x[1] - x[6], x[2] - x[5], x[3] - x[4]} {
    const T s07 = x[0] + x[7], s16 = x[1] + x[6], s25 = x[2] + x[5], s34 = x[3] + x[4];
    outerSum = s07 + s34;
    innerSum = s16 + s25;
    outerDifference = s07 - s34;
    innerDifference = s16 - s25;
  }

  T odd[4], outerSum, innerSum, outerDifference, innerDifference;
};

template <class T>
[[gnu::always_inline]] inline void ForwardRowPass(T (&x)[8]) {
  const auto [d, a, b, e, f] = Folded(x);
  const T g = e * kC2, h = f * kC2;
  const T f0 = d[0] * kC1, f1 = d[1] * kC1, f2 = d[2] * kC1, f3 = d[3] * kC1;
  x[0] = (a + b) * kC4;
  x[4] = (a - b) * kC4;
  x[2] = h * kC6ByC2 + g;
  x[6] = g * kC6ByC2 - h;
  x[1] = f3 * kC7ByC1 + f2 * kC5ByC1 + f1 * kC3ByC1 + f0;
  x[3] = (f0 * kC3ByC1 + (f1 * -kC7ByC1 - f2)) - f3 * kC5ByC1;
  x[5] = f3 * kC3ByC1 + f2 * kC7ByC1 + (f0 * kC5ByC1 - f1);
  x[7] = f2 * kC3ByC1 + ((f0 * kC7ByC1 - f3) - f1 * kC5ByC1);
}

template <class T>
[[gnu::always_inline]] inline void ForwardColumnPass(T (&x)[8]) {
  const auto [d, a, b, e, f] = Folded(x);
  x[0] = kC4 * b + kC4 * a;
  x[4] = kC4 * a - kC4 * b;
  x[2] = kC6 * f + kC2 * e;
  x[6] = kC6 * e - kC2 * f;
  x[1] = kC1 * d[0] + kC3 * d[1] + kC5 * d[2] + kC7 * d[3];
  x[3] = kC3 * d[0] - kC7 * d[1] - kC1 * d[2] - kC5 * d[3];
  x[5] = kC5 * d[0] - kC1 * d[1] + kC7 * d[2] + kC3 * d[3];
  x[7] = kC7 * d[0] - kC5 * d[1] + kC3 * d[2] - kC1 * d[3];
}

// The inverse works in fixed point with that many bits behind the point.
constexpr int kInverseBits = 10, kInverseHalf = 1 << (kInverseBits - 1);

// Its passes do not normalise, so coefficient (u, v) goes in times 1024 C(u) C(v) / 4, rounded,
// with C(0) = 1 / sqrt(2) and else 1. A float holds that product exactly only in two parts. The
// table is the same for a transposed block.
struct InverseWeights {
  std::array<f32, 64> whole, fraction;
};
inline constexpr InverseWeights kInverseWeights = [] {
  InverseWeights weights{};
  for (int i = 0; i < 64; ++i) {
    const f64 weight = i == 0 ? 128 : i < 8 || i % 8 == 0 ? 256 * 0.7071067811865476 : 256;
    weights.whole[i] = static_cast<f32>(static_cast<int>(weight));
    weights.fraction[i] = static_cast<f32>(weight - weights.whole[i]);
  }
  return weights;
}();

// x[n] becomes the sum over k of x[k] cos((2n + 1) k pi / 16).
template <class T>
[[gnu::always_inline]] inline void InversePass(T (&x)[8]) {
  // kCosN = 1024 cos(N pi / 16)
  constexpr int kCos1 = 1004, kCos2 = 946, kCos3 = 851, kCos4 = 724, kCos5 = 569, kCos6 = 392,
                kCos7 = 200;

  const T t7 = x[7] * 4 * kCos4 >> kInverseBits, t5 = (x[5] - x[7]) * 2 * kCos4 >> kInverseBits;
  const T x35 = (x[3] - x[5]) * 2, x1357 = x[1] + x[5] - x[3] - x[7];
  const T b = (x35 + t7) * kCos2 >> kInverseBits, q = (x35 - t7) * -kCos6 >> kInverseBits;
  const T a = x1357 + t5, r = x1357 - t5;
  const T odd0 = (a + b) * kCos1 >> kInverseBits, odd2 = (a - b) * -kCos7 >> kInverseBits;
  const T odd1 = (r + q) * kCos5 >> kInverseBits, odd3 = (r - q) * -kCos3 >> kInverseBits;

  const T t6 = x[6] * 2 * kCos4 >> kInverseBits, t4 = x[4] * kCos4 >> kInverseBits;
  const T x26 = x[2] - x[6];
  const T e = (x26 + t6) * kCos2 >> kInverseBits, g = (x26 - t6) * -kCos6 >> kInverseBits;
  const T k = x[0] + t4, h = x[0] - t4;
  const T even0 = k + e, even1 = h + g, even2 = k - e, even3 = h - g;

  x[0] = even0 + odd0;
  x[7] = even0 - odd0;
  x[2] = even1 + odd1;
  x[5] = even1 - odd1;
  x[4] = even2 + odd2;
  x[3] = even2 - odd2;
  x[6] = even3 + odd3;
  x[1] = even3 - odd3;
}

}  // namespace macroblocks
