/*
 * Turns pairs of 8 x 8 sample blocks into quantised coefficients in zigzag order, with integers
 * alone. The transform runs over rows and then columns and leaves its results unevenly scaled; the
 * multipliers of the quantiser make up for that in the same step that divides.
 * PickTransformRoutine chooses between this plain form and the AVX2 one, which must agree to the
 * last bit, so a change in arithmetic or rounding has to be made in both.
 */
#include "codecs/jpeg/forward_dct.h"

#include <algorithm>

#include "codecs/jpeg/standard_tables.h"
#include "support/cpu.h"

namespace jpeg {
namespace {

// value x factor / 2^15, to the nearest integer.
i32 Scale(i32 value, i32 factor) { return (value * factor + 16384) >> 15; }

// The rotations are done by their tangent alone, one multiplication a term; what that leaves out
// is the scaling which the quantiser puts back.
void Transform(const i32 (&x)[8], i32 (&y)[8]) {
  const i32 e0 = x[0] + x[7] + x[3] + x[4];
  const i32 e1 = x[1] + x[6] + x[2] + x[5];
  const i32 e2 = x[0] + x[7] - x[3] - x[4];
  const i32 e3 = x[2] + x[5] - x[1] - x[6];
  y[0] = e0 + e1;
  y[4] = e0 - e1;
  y[2] = e2 + Scale(e3, -kTanPi8);
  y[6] = Scale(e2, kTanPi8) + e3;

  // The differences of mirrored samples yield the odd coefficients, as the sums above yield the
  // even ones. In a flat row they are all 0.
  const i32 d07 = x[0] - x[7], d16 = x[1] - x[6], d25 = x[2] - x[5], d34 = x[3] - x[4];
  const i32 f = Scale(d16 - d25, kCosPi4), g = Scale(d16 + d25, kCosPi4);
  const i32 p = d34 + f, q = d34 - f, r = d07 - g, t = d07 + g;
  y[1] = t + Scale(p, kTanPi16);
  y[7] = Scale(t, kTanPi16) - p;
  y[5] = q + Scale(r, kTan3Pi16);
  y[3] = r + Scale(q, -kTan3Pi16);
}

void TransformBlock(BlockPair& blocks, int left) {
  i32 x[8], y[8];
  for (auto& row : blocks.rows) {
    std::copy_n(row + left, 8, x);
    Transform(x, y);
    std::copy_n(y, 8, row + left);
  }
  // Scale rounds, so rows before columns is part of the result. A flat block of 300 ends as 64 x
  // 300 = 19200 in its first place, which i16 still holds.
  for (int column = left; column < left + 8; ++column) {
    for (int i = 0; i < 8; ++i) x[i] = blocks.rows[i][column];
    Transform(x, y);
    for (int i = 0; i < 8; ++i) blocks.rows[i][column] = static_cast<i16>(y[i]);
  }
}

}  // namespace

void ForwardDct8x8(BlockPair& blocks) {
  TransformBlock(blocks, 0);
  TransformBlock(blocks, 8);
}

void TransformPlain(const BlockPair& samples, const QuantMultipliers& quantiser,
                    QuantisedBlock (&blocks)[2]) {
  BlockPair transformed = samples;
  ForwardDct8x8(transformed);
  // Adding half before the shift rounds to the nearest integer, with ties going up: at a shift of
  // 1, a product of -3 gives (-3 + 1) >> 1 = -1.
  const i32 half = 1 << (quantiser.shift - 1);
  for (int side = 0; side < 2; ++side) {
    QuantisedBlock& block = blocks[side];
    block.nonZero = 0;
    for (int k = 0; k < 64; ++k) {
      // Multipliers and transformed values lie in row order and only the output is in zigzag
      // order: k = 2 reads i = 8, which is row 1, column 0.
      const int i = kZigzag[k];
      const i32 product = quantiser.multipliers[i] * transformed.rows[i / 8][side * 8 + i % 8];
      const i32 value = std::clamp((product + half) >> quantiser.shift, -1023, 1023);
      block.coefficients[k] = static_cast<i16>(value);
      // The flag is widened before the shift, as k goes up to 63.
      block.nonZero |= u64{value != 0} << k;
    }
  }
}

TransformRoutine PickTransformRoutine() {
  return CpuLevel() >= Cpu::kAvx2 ? TransformAvx2 : TransformPlain;
}

}  // namespace jpeg
