#include "codecs/macroblocks/block_sums.h"

#include <algorithm>

#include "support/avx2.h"

namespace macroblocks {
namespace {

constexpr int kSize = 16;
constexpr int kStripWidth = 512;  // positions; the sums of their columns are kept on the stack

// Adds four values that lie Step apart; twice over, that adds 16 neighbours.
template <int Step>
void AddFour(const u16* __restrict from, int count, u16* __restrict to) {
  for (int x = 0; x < count; ++x)
    to[x] = static_cast<u16>(from[x] + from[x + Step] + from[x + 2 * Step] + from[x + 3 * Step]);
}

void SumStrip(ConstSamples samples, int width, int height, Rows<u16> sums) {
  const int columnCount = width + kSize - 1;
  u16 columns[kStripWidth + kSize] = {}, fours[kStripWidth + kSize];
  for (int y = 0; y < kSize - 1; ++y)
    for (int x = 0; x < columnCount; ++x) columns[x] += samples.Row(y)[x];

  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < columnCount; ++x) columns[x] += samples.Row(y + kSize - 1)[x];
    AddFour<1>(columns, columnCount - 3, fours);
    AddFour<4>(fours, width, sums.Row(y));
    for (int x = 0; x < columnCount; ++x) columns[x] -= samples.Row(y)[x];
  }
}

}  // namespace

void SumAllBlocks16x16(const ConstPlane& plane, const PlaneOf<u16>& sums) {
  const ConstPlane whole = plane.WithBorder();
  const int width = whole.width - kSize + 1, height = whole.height - kSize + 1;
  for (int x = 0; x < width; x += kStripWidth)
    RunVectorized([](auto... arguments) { SumStrip(arguments...); }, whole.At(x, 0),
                  std::min(width - x, kStripWidth), height, sums.WithBorder().At(x, 0));
}

}  // namespace macroblocks
