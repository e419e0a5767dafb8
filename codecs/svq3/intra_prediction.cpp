#include "codecs/svq3/intra_prediction.h"

#include "support/byte_order.h"

namespace svq3 {
namespace {

constexpr u32 Repeated(u32 sample) { return sample * 0x01010101u; }

PredictedBlock Flat(u32 row) { return {row, row, row, row}; }

// The samples around a block of 4 x 4 in one line: up its left side, the corner, along its top.
using Rim = std::array<u32, 9>;
constexpr int kCorner = 4;

PredictedBlock DownRight(const Rim& rim) {
  u64 smoothed = 0;
  for (int i = 0; i < 7; ++i)
    smoothed |= u64{(rim[i] + 2 * rim[i + 1] + rim[i + 2] + 2) / 4} << 8 * i;
  const auto from = [&](int i) { return static_cast<u32>(smoothed >> 8 * i); };
  return {from(3), from(2), from(1), from(0)};
}

PredictedBlock DownLeft(const Rim& rim) {
  const auto mean = [&](int i) { return (rim[kCorner - 1 - i] + rim[kCorner + 1 + i]) / 2; };
  const u32 rest = Repeated(mean(3)), second = rest << 8 | mean(2);
  return {second << 8 | mean(1), second, rest, rest};
}

// The format takes the slope along the top for the way down and that along the left for the way
// across, and keeps the low 8 bits of what leaves the range.
void PredictPlane(ConstSamples shown, Samples prediction) {
  const u8* const above = shown.Row(-1);
  const auto left = [&](int y) { return shown.Row(y)[-1]; };
  int alongTop = 0, alongLeft = 0;
  for (int i = 1; i <= 8; ++i) {
    alongTop += i * (above[7 + i] - above[7 - i]);
    alongLeft += i * (left(7 + i) - left(7 - i));
  }
  const int down = 5 * (alongTop / 4) / 16, across = 5 * (alongLeft / 4) / 16;
  const int corner = 16 * (left(15) + above[15]) - 7 * (down + across) + 16;
  // No sum leaves 16 bits, and saying so makes for better vectors.
  std::array<i16, kMacroblockSize> sums;
  for (int x = 0; x < kMacroblockSize; ++x) sums[x] = static_cast<i16>(corner + x * across);
  for (int y = 0; y < kMacroblockSize; ++y) {
    std::array<u8, kMacroblockSize> row;
#pragma GCC unroll 1
    for (int x = 0; x < kMacroblockSize; ++x)
      row[x] = static_cast<u8>(static_cast<i16>(sums[x] + y * down) / 32);
    std::ranges::copy(row, prediction.Row(y));
  }
}

}  // namespace

int MeanOfEdges(const u8* row, ConstSamples column, int count, Neighbours use) {
  if (!use.above && !use.left) return kMiddleSample;
  int rowSum = 0, columnSum = 0;
  for (int i = 0; i < count; ++i) rowSum += row[i], columnSum += *column.Row(i);
  if (use.above && use.left) return (rowSum + columnSum + count) / (2 * count);
  return ((use.above ? rowSum : columnSum) + count / 2) / count;
}

[[gnu::flatten]] std::array<PredictedBlock, kBlockModes> PredictBlock(ConstSamples shown,
                                                                      Neighbours has) {
  const u8* const above = shown.Row(-1);
  const auto left = [&](int y) -> u32 { return shown.Row(y)[-1]; };
  const Rim rim{left(3),  left(2),  left(1),  left(0), left(-1),
                above[0], above[1], above[2], above[3]};
  return {Flat(Repeated(MeanOfEdges(above, shown.At(-1, 0), 4, has))),
          Flat(LoadLittle<u32>(above)),
          {Repeated(left(0)), Repeated(left(1)), Repeated(left(2)), Repeated(left(3))},
          DownRight(rim),
          DownLeft(rim)};
}

void PredictWholeLuma(WholeMode mode, ConstSamples shown, Samples prediction) {
  if (mode == WholeMode::kPlane) return PredictPlane(shown, prediction);
  for (int y = 0; y < kMacroblockSize; ++y)
    if (mode == WholeMode::kVertical)
      std::memcpy(prediction.Row(y), shown.Row(-1), kMacroblockSize);
    else
      std::memset(prediction.Row(y), shown.Row(y)[-1], kMacroblockSize);
}

// The two quarters off the diagonal keep to the edge that they touch, if that is there.
[[gnu::flatten]] void PredictChroma(Samples shown, Neighbours has) {
  for (int n = 0; n < 4; ++n) {
    const auto [x, y] = InQuadrants(n);
    const Neighbours use{has.above && !(x < y && has.left), has.left && !(y < x && has.above)};
    const u32 row = Repeated(MeanOfEdges(shown.Row(-1) + x, shown.At(-1, y), 4, use));
    for (int i = 0; i < 4; ++i) StoreLittle(shown.Row(y + i) + x, row);
  }
}

}  // namespace svq3
