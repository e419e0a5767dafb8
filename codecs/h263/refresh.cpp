#include "codecs/h263/refresh.h"

namespace h263 {
namespace {

// The two columns or rows of macroblocks that a moved one overlaps; they may be the same.
std::array<int, 2> Overlapped(int macroblock, int halfSamples, int count) {
  constexpr int kWhole = 2 * kMacroblockSize;
  const int direction = (halfSamples > 0) - (halfSamples < 0);
  const int nearer = macroblock + (direction * halfSamples > kWhole ? direction : 0);
  return {std::clamp(nearer, 0, count - 1), std::clamp(nearer + direction, 0, count - 1)};
}

}  // namespace

void RefreshCounters::Restart(u32 period) {
  period_ = period;
  ForEachPlace(kCif, [&](Place place) { Renew(place); });
}

// A linear congruential generator of its own gives the same stream on every system.
void RefreshCounters::Scatter(Size source, u32 seed) {
  ForEachPlace(source, [&](Place place) {
    seed = seed * 214013 + 2531011;
    counters_[place] = (seed >> 16 & 0x7FFF) % period_;
  });
}

bool RefreshCounters::Predict(PictureFormat format, Place place, MotionVector vector) {
  u32 left = period_;
  for (const int row : Overlapped(place.row, vector.y, format.Rows()))
    for (const int column : Overlapped(place.column, vector.x, format.Columns()))
      left = std::min(left, counters_[{column, row}]);
  counters_[place] = left > 1 ? left - 1 : period_;
  return left > 1;
}

}  // namespace h263
