/*
 * Turns rows of source pixels into a full-size luma plane and two chroma planes of half the width
 * and height. ConvertRows unpacks each row by its format into three full-size planes, then Halve
 * shrinks the chroma. The inner loops are lambdas handed to RunVectorized, and their outputs must
 * not overlap the inputs or each other.
 */
#include "codecs/vq/planes.h"

#include "support/avx2.h"
#include "support/byte_order.h"

namespace vq {
namespace {

// All sums here fit 16 bits; saying so lets the compiler take twice as many samples at once.
u8 Filter(u8 a, u8 b, u8 c, u8 d) { return static_cast<u16>(a + 3 * (b + c) + d + 3) >> 3; }

// Half the difference, counted from 128. The 256 added first keeps the sum positive: blue 255 with
// luma 36 gives 475 >> 1 = 237.
u8 Chroma(u8 component, u8 luma) { return static_cast<u16>(component - luma + 2 * kNoChroma) >> 1; }

constexpr auto kConvertArgb = [](const u8* pixels, int count, u8* __restrict y, u8* __restrict u,
                                 u8* __restrict v) {
  for (int x = 0; x < count; ++x) {
    const u32 pixel = LoadLittle<u32>(pixels + 4 * x);
    const u8 red = static_cast<u8>(pixel >> 8), green = static_cast<u8>(pixel >> 16),
             blue = pixel >> 24;
    // By the colour model 2R + 4G + B is 7Y, as U and V cancel out. The blue >> 6 adds at most 3,
    // so white gives 1788 / 7 = 255 and stays in range.
    const u8 luma = static_cast<u8>(static_cast<u16>(2 * red + 4 * green + blue + (blue >> 6)) / 7);
    y[x] = luma;
    u[x] = Chroma(blue, luma);
    v[x] = Chroma(red, luma);
  }
};

constexpr auto kConvertYuv = [](const u8* pixels, int count, u8 signBit, u8* __restrict y,
                                u8* __restrict u, u8* __restrict v) {
  for (int pair = 0; pair < count / 2; ++pair) {
    y[2 * pair] = pixels[4 * pair];
    y[2 * pair + 1] = pixels[4 * pair + 2];
    // Both pixels of a pair get its one chroma sample, so the planes are full size as for ARGB and
    // Halve serves both.
    u[2 * pair] = u[2 * pair + 1] = pixels[4 * pair + 1] ^ signBit;
    v[2 * pair] = v[2 * pair + 1] = pixels[4 * pair + 3] ^ signBit;
  }
};

// Leaves out the first and the last result, which lack a neighbour.
constexpr auto kFilterAcross = [](const u8* from, int count, u8* __restrict to) {
  for (int k = 1; k < count - 1; ++k) {
    // Two loads of two bytes fetch the samples 2k - 1 to 2k + 2.
    const u16 left = LoadLittle<u16>(from + 2 * k - 1), right = LoadLittle<u16>(from + 2 * k + 1);
    to[k] = Filter(static_cast<u8>(left), left >> 8, static_cast<u8>(right), right >> 8);
  }
};

constexpr auto kFilterDown = [](const u8* a, const u8* b, const u8* c, const u8* d, int count,
                                u8* __restrict to) {
  for (int x = 0; x < count; ++x) to[x] = Filter(a[x], b[x], c[x], d[x]);
};

// Rows are short for a vector loop: the plane is filtered as one row, and the edges are mended.
Plane HalveAcross(const Plane& plane) {
  Plane half(plane.width / 2, plane.height);
  // This needs an even width, or the halved rows would not line up with their sources. At the row
  // ends the filter reaches into a neighbouring row, which the loop below puts right.
  RunVectorized(kFilterAcross, plane.Row(0), half.width * half.height, half.Row(0));
  const int last = plane.width - 1;
  for (int y = 0; y < plane.height; ++y) {
    const u8* from = plane.Row(y);
    for (const int x : {0, last - 1})
      half.Row(y)[x / 2] =
          Filter(from[std::max(x - 1, 0)], from[x], from[x + 1], from[std::min(x + 2, last)]);
  }
  return half;
}

Plane HalveDown(const Plane& plane) {
  Plane half(plane.width, plane.height / 2);
  for (int y = 0; y < plane.height; y += 2)
    RunVectorized(kFilterDown, plane.Row(std::max(y - 1, 0)), plane.Row(y), plane.Row(y + 1),
                  plane.Row(std::min(y + 2, plane.height - 1)), half.width, half.Row(y / 2));
  return half;
}

}  // namespace

Plane Halve(const Plane& plane) { return HalveDown(HalveAcross(plane)); }

Planes ConvertRows(const Source& source, int top, int width, int height, bool gray) {
  Plane y(width, height), u(width, height), v(width, height);
  // Flipping the top bit makes signed chroma count from 128: 200, which is -56, becomes 72.
  const u8 signBit = source.format == SourceFormat::kSignedYuv ? 0x80 : 0;
  for (int row = 0; row < height; ++row) {
    const u8* pixels = source.first + (top + row) * source.rowBytes;
    if (source.format == SourceFormat::kArgb)
      RunVectorized(kConvertArgb, pixels, width, y.Row(row), u.Row(row), v.Row(row));
    else
      RunVectorized(kConvertYuv, pixels, width, signBit, y.Row(row), u.Row(row), v.Row(row));
  }
  // Halve sees just these rows, so edges are repeated at the top and bottom of the range even
  // inside a larger picture.
  if (!gray) return {std::move(y), Halve(u), Halve(v)};
  const Plane neutral(width / 2, height / 2, kNoChroma);
  return {std::move(y), neutral, neutral};
}

}  // namespace vq
