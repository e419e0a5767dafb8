#include "codecs/dv/decoder/inverse_dct.h"

#include <algorithm>

#include "codecs/dv/dct_factors.h"
#include "codecs/dv/vectors.h"
#include "support/numbers.h"

namespace dv {
namespace {

// The butterflies work on single numbers and on vectors alike. They are unsigned because the sums
// of damaged blocks wrap around.

u16 Multiply(u16 a, i16 factor) {
  return static_cast<u16>(MultiplyRounded(i32{static_cast<i16>(a)}, factor));
}
U16x8 Multiply(U16x8 a, i16 factor) { return (U16x8)MultiplyRounded((I16x8)a, factor); }

// An eight-point inverse DCT; the weights hold the factors that it leaves out.
template <class T>
[[gnu::always_inline]] inline void InverseDct8(T (&x)[8]) {
  const T a = x[1] + Multiply(x[7], kTan1), b = Multiply(x[1], kTan1) - x[7];
  const T c = x[3] + Multiply(x[5], kTan3), d = x[5] + Multiply(x[3], -kTan3);
  const T e = x[2] + Multiply(x[6], kTan2), f = Multiply(x[2], kTan2) - x[6];
  const T s = a + c, u = a - c, v = b + d, w = b - d;
  const T g = x[0] + x[4] + e, h = x[0] + x[4] - e;
  const T p = x[0] - x[4] + f, q = x[0] - x[4] - f;
  const T m = Multiply(w + u, kCos4), n = Multiply(u - w, kCos4);
  x[0] = g + s;
  x[1] = p + m;
  x[2] = q + n;
  x[3] = h + v;
  x[4] = h - v;
  x[5] = q - n;
  x[6] = p - m;
  x[7] = g - s;
}

template <class T>
void InverseDct4(T (&x)[4]) {
  const T outer = x[0] + x[2], inner = x[0] - x[2];
  const T sum = x[1] + x[3], difference = x[1] - x[3];
  const T r = difference + Multiply(difference, kTan2) - sum;
  x[0] = outer + sum;
  x[1] = inner + r;
  x[2] = inner - r;
  x[3] = outer - sum;
}

// The vertical pass, from rows of coefficients to lines. Lines of one field only come first.
template <class T>
void TransformColumns(T (&x)[8], DctMode mode, PictureSize size) {
  if (mode == DctMode::k88) {
    InverseDct8(x);
  } else {
    // Rows 0 to 3 hold the sum of the fields, the others their difference.
    T first[4], second[4];
    for (int i = 0; i < 4; ++i) {
      first[i] = x[i] + x[i + 4];
      second[i] = x[i] - x[i + 4];
    }
    InverseDct4(first);
    InverseDct4(second);
    for (int i = 0; i < 4; ++i) {
      x[2 * i] = first[i];
      x[2 * i + 1] = second[i];
    }
  }
  if (size != PictureSize::kFull)
    for (int i = 1; i < 4; ++i) x[i] = x[2 * i];
}

constexpr int LineCount(PictureSize size) { return size == PictureSize::kFull ? 8 : 4; }

// Results lie around 0 and count 64 for a level, samples lie around 128.
constexpr i16 kBias = 128 * 64 + 32;
constexpr i32 kPairBias = 2 * 128 * 64 + 64;

void FillFlat(DecodedBlock& block) {
  std::ranges::fill(block.values, static_cast<i16>((block.values[0] + kBias) >> 6));
}

}  // namespace

void InverseDct(DecodedBlock& block, PictureSize size) {
  if (block.next == 1) return FillFlat(block);
  U16x8 rows[8];
  for (int i = 0; i < 8; ++i) rows[i] = (U16x8)Load(block.values + 8 * i);
  TransformColumns(rows, block.mode, size);
  Transpose(rows);
  InverseDct8(rows);
  Transpose(rows);
  for (int i = 0; i < LineCount(size); ++i) {
    const I16x8 line = (I16x8)rows[i];
    if (size == PictureSize::kHalf) {
      const I32x4 samples = (MultiplyAdd(line, I16x8{} + 1) + kPairBias) >> 7;
      Store(block.values + 8 * i, Narrow(samples, samples));
    } else {
      Store(block.values + 8 * i, AddSaturated(line, I16x8{} + kBias) >> 6);
    }
  }
}

void PlainInverseDct(DecodedBlock& block, PictureSize size) {
  if (block.next == 1) return FillFlat(block);
  u16 lines[8][8];
  for (int column = 0; column < 8; ++column) {
    u16 values[8];
    for (int i = 0; i < 8; ++i) values[i] = static_cast<u16>(block.values[8 * i + column]);
    TransformColumns(values, block.mode, size);
    for (int i = 0; i < 8; ++i) lines[i][column] = values[i];
  }
  for (int i = 0; i < LineCount(size); ++i) {
    InverseDct8(lines[i]);
    const auto result = [&](int column) { return static_cast<i16>(lines[i][column]); };
    i16* const samples = block.values + 8 * i;
    if (size == PictureSize::kHalf)
      for (int k = 0; k < 4; ++k)
        samples[k] = static_cast<i16>((result(2 * k) + result(2 * k + 1) + kPairBias) >> 7);
    else
      for (int k = 0; k < 8; ++k) samples[k] = Saturate<i16>(result(k) + kBias) >> 6;
  }
}

}  // namespace dv
