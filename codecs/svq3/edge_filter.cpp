/*
 * Smooths a finished picture in place, plane by plane, at the borders of its 4 x 4 blocks. The
 * quantiser picks a limit for each plane, chroma by way of its own quantiser, and no sample moves
 * further than that limit at one edge.
 */
#include "codecs/svq3/edge_filter.h"

#include "codecs/svq3/quantiser_tables.h"
#include "support/avx2.h"

namespace svq3 {
namespace {

u8 Clipped(i16 sample) { return static_cast<u8>(std::clamp<i16>(sample, 0, 255)); }

// Four samples in a line, with the edge in their middle.
void Soften(u8 farBefore, u8& before, u8& behind, u8 farBehind, i16 limit) {
  // Samples 100, 100 | 108, 108 give a jump of 24 and a step of 3, so the middle becomes 103 |
  // 105; a limit of 2 makes it 102 | 106. An even slope of 100, 104 | 108, 112 gives 4, which
  // divides to 0 and stays as it is.
  const auto jump = static_cast<i16>((behind - before) * 4 - farBehind + farBefore);
  const i16 step = std::clamp(static_cast<i16>(jump / 8), static_cast<i16>(-limit), limit);
  before = Clipped(static_cast<i16>(before + step));
  behind = Clipped(static_cast<i16>(behind - step));
}

void FilterWithinRow(u8* row, int width, i16 limit) {
  // Edges do not disturb each other: each reads x - 2 to x + 1, and the next begins at x + 2.
  for (int x = 4; x < width; x += 4) Soften(row[x - 2], row[x - 1], row[x], row[x + 1], limit);
}

void FilterBetweenRows(const u8* farAbove, u8* __restrict above, u8* __restrict below,
                       const u8* farBelow, int width, i16 limit) {
  for (int x = 0; x < width; ++x) Soften(farAbove[x], above[x], below[x], farBelow[x], limit);
}

void FilterPlane(const macroblocks::Plane& whole, int quantiser) {
  if (kEdgeFilterLimits[quantiser] == 0) return;
  RunVectorized(
      [](macroblocks::Plane plane, i16 limit) {
        // All upright edges come first, since the level ones must work on their results; mixing
        // the two passes would change the picture.
        for (int y = 0; y < plane.height; ++y) FilterWithinRow(plane.Row(y), plane.width, limit);
        for (int y = 4; y < plane.height; y += 4)
          FilterBetweenRows(plane.Row(y - 2), plane.Row(y - 1), plane.Row(y), plane.Row(y + 1),
                            plane.width, limit);
      },
      whole, i16{kEdgeFilterLimits[quantiser]});
}

}  // namespace

void FilterEdges(const macroblocks::Picture& picture, int quantiser) {
  FilterPlane(picture.luma, quantiser);
  FilterPlane(picture.cb, kChromaQuantisers[quantiser]);
  FilterPlane(picture.cr, kChromaQuantisers[quantiser]);
}

}  // namespace svq3
