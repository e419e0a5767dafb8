/*
 * Rebuilds blocks and samples in the plainest form, as a yardstick for compressed data. Levels
 * read from the bits are placed by ZigzagPosition, turned into differences or samples by
 * CosineSum, and added to a prediction by StoreSum. Values that are forbidden in the data throw
 * Refused through Require.
 */
#include "codecs/reference_decoding_testing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace reference {

int Plane::Nearest(int x, int y) const {
  return At(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1));
}

int Plane::AtHalves(int x, int y) const {
  // At an even position both neighbours are the same sample, which then counts twice. The shift
  // rounds down below zero too: x = -1 lies between -1 and 0. Samples 10 and 11 in one row give
  // (42 + 2) / 4 = 11.
  const int left = x >> 1, right = (x + 1) >> 1, top = y >> 1, bottom = (y + 1) >> 1;
  const int sum =
      Nearest(left, top) + Nearest(right, top) + Nearest(left, bottom) + Nearest(right, bottom);
  return (sum + 2) / 4;
}

Planes Planes420(int width, int height) {
  return {Plane(width, height), Plane(width / 2, height / 2), Plane(width / 2, height / 2)};
}

u8 Clipped(int sample) { return static_cast<u8>(std::clamp(sample, 0, 255)); }

int Median(int a, int b, int c) { return std::max(std::min(a, b), std::min(std::max(a, b), c)); }

namespace {

int Coefficient(int level, int quantiser) {
  if (level == 0) return 0;
  // An even quantiser takes 1 off the size: level -3 gives -(4 * 7 - 1) = -27 with quantiser 4,
  // and -35 with 5.
  const int size = quantiser * (2 * std::abs(level) + 1) - (quantiser % 2 == 0);
  return std::clamp(level < 0 ? -size : size, -2048, 2047);
}

using RealBlock = std::array<double, 64>;

// Transforms each row and lays it down as a column.
RealBlock TransformRows(const RealBlock& from) {
  static const RealBlock basis = [] {
    RealBlock cosines;
    for (int u = 0; u < 8; ++u)
      for (int x = 0; x < 8; ++x)
        cosines[u * 8 + x] =
            std::cos((2 * x + 1) * u * std::numbers::pi / 16) * (u == 0 ? std::sqrt(0.125) : 0.5);
    return cosines;
  }();
  RealBlock to{};
  for (int row = 0; row < 8; ++row)
    for (int x = 0; x < 8; ++x)
      for (int u = 0; u < 8; ++u) to[x * 8 + row] += from[row * 8 + u] * basis[u * 8 + x];
  return to;
}

}  // namespace

Block CosineSum(const Block& levels, int quantiser, bool intra) {
  RealBlock values;
  for (int i = 0; i < 64; ++i) values[i] = Coefficient(levels[i], quantiser);
  // The mean skips the quantiser. Level 100 becomes 800, and the two passes each scale it by the
  // root of 1/8, so a block without other levels is 100 throughout.
  if (intra) values[0] = 8 * levels[0];
  // A pass swaps rows and columns, so the second one transforms the other direction and also
  // restores the orientation.
  values = TransformRows(TransformRows(values));
  Block rounded;
  for (int i = 0; i < 64; ++i) rounded[i] = static_cast<int>(std::lround(values[i]));
  return rounded;
}

int ZigzagPosition(int n) {
  static const Block order = [] {
    Block positions;
    int next = 0;
    for (int diagonal = 0; diagonal < 15; ++diagonal)
      for (int step = 0; step <= diagonal; ++step) {
        // Odd diagonals run downwards and even ones upwards, which gives 0, 1, 8, 16, 9, 2 at the
        // start. Steps outside the 8 x 8 block are passed over without using up a number.
        const int row = diagonal % 2 ? step : diagonal - step, column = diagonal - row;
        if (row < 8 && column < 8) positions[next++] = row * 8 + column;
      }
    return positions;
  }();
  Require(n < 64, "a run leaves its block");
  return order[n];
}

int ReadIntraMean(Bits& bits) {
  const int code = bits.Read(8);
  Require(code != 0 && code != 128, "a forbidden intra DC");
  // Code 128 is forbidden, so a mean of 128 is sent as 255.
  return code == 255 ? 128 : code;
}

int ReadEscapedLevel(Bits& bits) {
  const int level = static_cast<i8>(bits.Read(8));
  Require(level != 0 && level != -128, "a forbidden level");
  return level;
}

BlockPlace PlaceOfBlock(int column, int row, int block) {
  // Blocks 4 and 5 lie in planes 1 and 2, at half the luma position. Block 3 of column 2, row 1
  // starts at x = 32 + 8 = 40, y = 16 + 8 = 24.
  if (block >= 4) return {block - 3, column * 8, row * 8};
  return {0, column * 16 + block % 2 * 8, row * 16 + block / 2 * 8};
}

void StoreSum(const Block& prediction, const Block& difference, BlockPlace place, Planes& picture) {
  // Clipping follows the addition, so a difference may exceed the range of a sample. At doesn't
  // check positions: the whole block must lie within the plane.
  for (int i = 0; i < 64; ++i)
    picture[place.plane].At(place.x + i % 8, place.y + i / 8) =
        Clipped(prediction[i] + difference[i]);
}

}  // namespace reference
