#include "codecs/dv/forward_dct.h"

#include <algorithm>

#include "codecs/dv/vectors.h"

namespace dv {
namespace {

// The butterflies work on single numbers and on vectors alike. Samples are held to 8 bits, so that
// no intermediate value needs more than 16.

constexpr i16 kCos4 = 23170;  // cos pi/4, as all of these x 32768
constexpr i16 kTan1 = 6518;   // tan pi/16
constexpr i16 kTan2 = 13573;  // tan 2 pi/16
constexpr i16 kTan3 = 21895;  // tan 3 pi/16

// An eight-point DCT whose results lack factors that the weights make up for.
template <class T>
void Dct8(T (&z)[8]) {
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
void TransformColumns(T (&z)[8], ForwardDct dct) {
  if (dct == ForwardDct::k88) {
    for (T& value : z) value = value * 4;
    Dct8(z);
    return;
  }
  if (dct == ForwardDct::k248) {
    const T sums[] = {z[0] + z[1], z[2] + z[3], z[4] + z[5], z[6] + z[7]};
    const T differences[] = {z[0] - z[1], z[2] - z[3], z[4] - z[5], z[6] - z[7]};
    for (int i = 0; i < 4; ++i) {
      z[i] = sums[i] * 2;
      z[4 + i] = differences[i] * 2;
    }
    Dct4(z[4], z[5], z[6], z[7]);
  } else {
    const i16 scale = dct == ForwardDct::kFieldReduced ? 2 : 4;
    for (int i = 0; i < 4; ++i) {
      z[i] = z[i] * scale;
      z[4 + i] = T{};
    }
  }
  Dct4(z[0], z[1], z[2], z[3]);
}

// The weights of IEC 61834-2 with the factors that the butterflies leave out, by vertical and
// horizontal frequency. Horizontal frequencies 5 to 7 have one weight.
constexpr i16 kWeights[2][8][6] = {{{8191, 22289, 19777, 17339, 14335, 16383},
                                    {22289, 30321, 26905, 23587, 19503, 22289},
                                    {19777, 26905, 23873, 20929, 17305, 19777},
                                    {17339, 23587, 20929, 18349, 15171, 17339},
                                    {14335, 19503, 17305, 15171, 12544, 14335},
                                    {16383, 22289, 19777, 17339, 14335, 16383},
                                    {16383, 22289, 19777, 17339, 14335, 16383},
                                    {16383, 22289, 19777, 17339, 14335, 16383}},
                                   {{8191, 22289, 19777, 17339, 14335, 16383},
                                    {11585, 15760, 13985, 12260, 10137, 11585},
                                    {14335, 19503, 17305, 15171, 12544, 14335},
                                    {23170, 31521, 27969, 24520, 20274, 23170},
                                    {16383, 22289, 19777, 17339, 14335, 16383},
                                    {11585, 15760, 13985, 12260, 10137, 11585},
                                    {14335, 19503, 17305, 15171, 12544, 14335},
                                    {23170, 31521, 27969, 24520, 20274, 23170}}};
constexpr int kWeightShift[2] = {19, 18};

constexpr i16 Weight(int mode, int vertical, int horizontal) {
  return kWeights[mode][vertical][std::min(horizontal, 5)];
}

// What the vector form needs turned over: it ends with a row for each horizontal frequency.
struct Turned {
  alignas(16) i16 weights[2][8][8];
  u8 scan[2][64];
};

constexpr Turned kTurned = [] {
  Turned turned{};
  for (int mode = 0; mode < 2; ++mode)
    for (int i = 0; i < 64; ++i) {
      turned.weights[mode][i / 8][i % 8] = Weight(mode, i % 8, i / 8);
      turned.scan[mode][i] = static_cast<u8>(kScan[mode][i] % 8 * 8 + kScan[mode][i] / 8);
    }
  return turned;
}();

constexpr DctMode ModeOf(ForwardDct dct) {
  return dct == ForwardDct::k88 ? DctMode::k88 : DctMode::k248;
}

I16x8 SumPairs(I16x8 samples) {
  return samples + __builtin_shufflevector(samples, samples, 1, 0, 3, 2, 5, 4, 7, 6);
}

int Sum(I32x4 values) { return values[0] + values[1] + values[2] + values[3]; }

}  // namespace

void Transform(Block& block, ForwardDct dct) {
  i16* const values = block.values.data();
  I16x8 rows[8];
  for (int i = 0; i < 8; ++i) rows[i] = Load(values + 8 * i);
  if (dct == ForwardDct::kFieldReduced)
    for (int i = 0; i < 4; ++i) rows[i] = SumPairs(rows[i]);
  TransformColumns(rows, dct);
  Transpose(rows);
  Dct8(rows);

  block.dctMode = ModeOf(dct);
  const int mode = static_cast<int>(block.dctMode);
  alignas(16) i16 turned[64];
  for (int i = 0; i < 8; ++i)
    Store(turned + 8 * i,
          MultiplyHigh(rows[i], Load(kTurned.weights[mode][i])) >> (kWeightShift[mode] - 16));
  for (int i = 0; i < 64; ++i) values[i] = turned[kTurned.scan[mode][i]];
}

void TransformPlain(Block& block, ForwardDct dct) {
  i32 rows[8][8];
  for (int x = 0; x < 8; ++x) {
    i32 column[8];
    for (int y = 0; y < 8; ++y) {
      column[y] = block.values[8 * y + x];
      if (dct == ForwardDct::kFieldReduced) column[y] += block.values[8 * y + (x ^ 1)];
    }
    TransformColumns(column, dct);
    for (int y = 0; y < 8; ++y) rows[y][x] = column[y];
  }

  block.dctMode = ModeOf(dct);
  const int mode = static_cast<int>(block.dctMode);
  for (int y = 0; y < 8; ++y) {
    Dct8(rows[y]);
    for (int x = 0; x < 8; ++x)
      block.values[kScanPosition[mode][8 * y + x]] =
          static_cast<i16>(rows[y][x] * Weight(mode, y, x) >> kWeightShift[mode]);
  }
}

DctMode ChooseDctMode(const Block& block, int bias) {
  I16x8 x[8];
  for (int i = 0; i < 8; ++i) x[i] = Load(&block.values[8 * i]);
  // For each column, how much the two fields differ, and how much lines two apart do.
  const I16x8 fields = (x[0] - x[1] + x[2] - x[3] + x[4] - x[5] + x[6] - x[7]) >> 3;
  const I16x8 lines = (x[0] + x[1] - x[2] - x[3] + x[4] + x[5] - x[6] - x[7]) >> 3;
  const int excess = Sum(MultiplyAdd(fields, fields) - MultiplyAdd(lines, lines));
  return excess >= bias ? DctMode::k248 : DctMode::k88;
}

void TransformSegment(Segment& segment, PictureTransform transform) {
  constexpr int kLumaBias = 50, kChromaBias = 10;
  for (Macroblock& macroblock : segment.macroblocks)
    for (int i = 0; i < kBlocks; ++i) {
      Block& block = macroblock.blocks[i];
      const bool luma = i < kLumaBlocks;
      ForwardDct dct = ForwardDct::kField;
      if (transform == PictureTransform::kAdaptive) {
        const DctMode mode = ChooseDctMode(block, luma ? kLumaBias : kChromaBias);
        dct = mode == DctMode::k248 ? ForwardDct::k248 : ForwardDct::k88;
      } else if (transform == PictureTransform::kFieldReduced && luma) {
        dct = ForwardDct::kFieldReduced;
      }
      Transform(block, dct);
    }
}

}  // namespace dv
