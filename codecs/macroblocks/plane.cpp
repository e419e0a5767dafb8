/*
 * Fills and copies rectangles of samples row by row, and extends a picture's edges into its
 * padding and border.
 */
#include "codecs/macroblocks/plane.h"

#include <algorithm>

namespace macroblocks {

void Fill(Samples to, int width, int height, u8 value) {
  for (int y = 0; y < height; ++y) std::fill_n(to.Row(y), width, value);
}

void Copy(ConstSamples from, Samples to, int width, int height) {
  for (int y = 0; y < height; ++y) std::copy_n(from.Row(y), width, to.Row(y));
}

void RepeatEdges(const Plane& plane) { RepeatEdges(plane, plane.width, plane.height); }

void RepeatEdges(const Plane& plane, int width, int height) {
  const int border = plane.border;
  for (int y = 0; y < height; ++y) {
    u8* row = plane.Row(y);
    std::fill(row - border, row, row[0]);
    std::fill(row + width, row + plane.width + border, row[width - 1]);
  }
  // Runs after the sides are filled, so the copied rows bring the corners along. The source's
  // stride of 0 repeats one row: with 3 of 8 rows used and a border of 3, the bottom takes 8
  // copies.
  const auto repeatRow = [&](int y, int firstCopy, int count) {
    Copy({plane.At(-border, y).first, 0}, plane.At(-border, firstCopy), plane.width + 2 * border,
         count);
  };
  repeatRow(0, -border, border);
  repeatRow(height - 1, height, plane.height + border - height);
}

}  // namespace macroblocks
