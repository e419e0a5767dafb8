#include "codecs/dv/encoder/forward_dct.h"

#include <algorithm>

#include "codecs/dv/dct_factors.h"
#include "codecs/dv/encoder/forward_weights.h"
#include "codecs/dv/vectors.h"

namespace dv {
namespace {

// The butterflies work on single numbers and on vectors alike. Samples are held to 8 bits, so that
// no intermediate value needs more than 16.

// An eight-point DCT whose results lack factors that the weights make up for.
template <class T>
[[gnu::always_inline]] inline void Dct8(T (&z)[8]) {
  const T s07 = z[0] + z[7], s16 = z[1] + z[6], s25 = z[2] + z[5], s34 = z[3] + z[4];
  const T d07 = z[0] - z[7], d16 = z[1] - z[6], d25 = z[2] - z[5], d34 = z[3] - z[4];

  const T outer = s07 + s34, inner = s16 + s25;
  const T f0 = s07 - s34, f1 = s25 - s16;
  z[0] = outer + inner;
  z[4] = outer - inner;
  z[2] = f0 + MultiplyRounded(f1, -kTan2);
  z[6] = f1 + MultiplyRounded(f0, kTan2);

  const T p = MultiplyRounded(d16 - d25, kCos4), q = MultiplyRounded(d16 + d25, kCos4);
  const T u = d34 + p, w = d34 - p, a = d07 - q, b = d07 + q;
  z[1] = b + MultiplyRounded(u, kTan1);
  z[7] = MultiplyRounded(b, kTan1) - u;
  z[5] = w + MultiplyRounded(a, kTan3);
  z[3] = a + MultiplyRounded(w, -kTan3);
}

template <class T>
void Dct4(T& y0, T& y1, T& y2, T& y3) {
  const T s03 = y0 + y3, s12 = y1 + y2, d03 = y0 - y3, d12 = y1 - y2;
  const T r = MultiplyRounded(d03 + d12, kCos4);
  y0 = s03 + s12;
  y1 = d03 + r;
  y2 = s03 - s12;
  y3 = d03 - r;
}

// The vertical pass over columns of samples, scaled up to keep the precision of what follows. For
// the reduced transform the columns hold the sums of two samples each.
template <class T>
void TransformColumns(T (&z)[8], BlockTransform transform) {
  if (transform == BlockTransform::k88) {
    for (T& value : z) value = value * 4;
    Dct8(z);
    return;
  }
  if (transform == BlockTransform::k248) {
    const T sums[] = {z[0] + z[1], z[2] + z[3], z[4] + z[5], z[6] + z[7]};
    const T differences[] = {z[0] - z[1], z[2] - z[3], z[4] - z[5], z[6] - z[7]};
    for (int i = 0; i < 4; ++i) {
      z[i] = sums[i] * 2;
      z[4 + i] = differences[i] * 2;
    }
    Dct4(z[4], z[5], z[6], z[7]);
  } else {
    const i16 scale = transform == BlockTransform::kFieldReduced ? 2 : 4;
    for (int i = 0; i < 4; ++i) {
      z[i] = z[i] * scale;
      z[4 + i] = T{};
    }
  }
  Dct4(z[0], z[1], z[2], z[3]);
}

constexpr i16 WeightOf(int mode, int vertical, int horizontal) {
  return kForwardWeights[mode][vertical][std::min(horizontal, 5)];
}

// The fast form ends with a row for each horizontal frequency: tables for blocks turned so.
struct TurnedTables {
  alignas(16) i16 weights[2][8][8];
  u8 scan[2][64];
};

constexpr TurnedTables kTurned = [] {
  TurnedTables turned{};
  for (int mode = 0; mode < 2; ++mode)
    for (int i = 0; i < 64; ++i) {
      turned.weights[mode][i / 8][i % 8] = WeightOf(mode, i % 8, i / 8);
      turned.scan[mode][i] = static_cast<u8>(kScan[mode][i] % 8 * 8 + kScan[mode][i] / 8);
    }
  return turned;
}();

constexpr DctMode ModeOf(BlockTransform transform) {
  return transform == BlockTransform::k88 ? DctMode::k88 : DctMode::k248;
}

I16x8 SumPairs(I16x8 samples) {
  return samples + __builtin_shufflevector(samples, samples, 1, 0, 3, 2, 5, 4, 7, 6);
}

// Whether the picture moved so far between the two fields that they are better kept apart.
bool FieldsDiffer(const BlockCoding& block, bool isLuma) {
  I16x8 x[8];
  for (int i = 0; i < 8; ++i) x[i] = Load(&block.values[8 * i]);
  // Differences between the fields, and as many between pairs of lines, by column.
  const I16x8 fields = (x[0] - x[1] + x[2] - x[3] + x[4] - x[5] + x[6] - x[7]) >> 3;
  const I16x8 pairs = (x[0] + x[1] - x[2] - x[3] + x[4] + x[5] - x[6] - x[7]) >> 3;
  const I32x4 excess = MultiplyAdd(fields, fields) - MultiplyAdd(pairs, pairs);
  return excess[0] + excess[1] + excess[2] + excess[3] >= (isLuma ? 50 : 10);
}

// Not inlined: the compiler would take the values out of vector registers, one slow step for each.
template <int mode>
[[gnu::noinline]] void PutInScanOrder(const i16* turned, i16* values) {
#pragma GCC unroll 64
  for (int i = 0; i < 64; ++i) values[i] = turned[kTurned.scan[mode][i]];
}

}  // namespace

void ForwardDct(BlockCoding& block, BlockTransform transform) {
  i16* const values = block.values.data();
  I16x8 rows[8];
  for (int i = 0; i < 8; ++i) rows[i] = Load(values + 8 * i);
  if (transform == BlockTransform::kFieldReduced)
    for (int i = 0; i < 4; ++i) rows[i] = SumPairs(rows[i]);
  TransformColumns(rows, transform);
  Transpose(rows);
  Dct8(rows);

  block.dctMode = ModeOf(transform);
  const int mode = static_cast<int>(block.dctMode);
  alignas(16) i16 turned[64];
  for (int i = 0; i < 8; ++i)
    Store(turned + 8 * i, MultiplyHigh(rows[i], Load(kTurned.weights[mode][i])) >>
                              (kForwardWeightShift[mode] - 16));
  if (block.dctMode == DctMode::k88)
    PutInScanOrder<0>(turned, values);
  else
    PutInScanOrder<1>(turned, values);
}

void PlainForwardDct(BlockCoding& block, BlockTransform transform) {
  i32 rows[8][8];
  for (int x = 0; x < 8; ++x) {
    i32 column[8];
    for (int y = 0; y < 8; ++y) {
      column[y] = block.values[8 * y + x];
      if (transform == BlockTransform::kFieldReduced) column[y] += block.values[8 * y + (x ^ 1)];
    }
    TransformColumns(column, transform);
    for (int y = 0; y < 8; ++y) rows[y][x] = column[y];
  }

  block.dctMode = ModeOf(transform);
  const int mode = static_cast<int>(block.dctMode);
  for (int y = 0; y < 8; ++y) {
    Dct8(rows[y]);
    for (int x = 0; x < 8; ++x)
      block.values[kScanPosition[mode][8 * y + x]] =
          static_cast<i16>(rows[y][x] * WeightOf(mode, y, x) >> kForwardWeightShift[mode]);
  }
}

void TransformSegment(SegmentCoding& segment, PictureTransform transform) {
  for (MacroblockCoding& macroblock : segment.macroblocks)
    for (int i = 0; i < kBlocks; ++i) {
      BlockCoding& block = macroblock.blocks[i];
      const bool isLuma = i < kLumaBlocks;
      if (transform == PictureTransform::kAdaptive)
        ForwardDct(block, FieldsDiffer(block, isLuma) ? BlockTransform::k248 : BlockTransform::k88);
      else if (transform == PictureTransform::kFieldReduced && isLuma)
        ForwardDct(block, BlockTransform::kFieldReduced);
      else
        ForwardDct(block, BlockTransform::kField);
    }
}

}  // namespace dv
