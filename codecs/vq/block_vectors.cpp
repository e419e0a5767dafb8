/*
 * Carries out a strip's plan on its samples. Skipped blocks are overwritten with the earlier
 * picture, and the coded ones become vectors of four luma samples and one of each chroma plane. A
 * single walk over the plan serves all three functions, so the vectors of each kind lie in the
 * order of their blocks.
 */
#include "codecs/vq/block_vectors.h"

#include <cstring>

namespace vq {
namespace {

// Visits the blocks of one kind, by their column and row.
template <class Visit>
void ForEachBlock(const StripPlan& plan, const Planes& planes, BlockKind kind, Visit visit) {
  const int across = planes.y.width / 4, rows = planes.y.height / 4;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < across; ++column)
      if (plan.blocks[row * across + column] == kind) visit(column, row);
}

template <int kSize>
void CopyBlock(const Plane& from, int column, int row, Plane& to) {
  // One width serves as the stride of both planes, so they must be equally wide.
  const int width = from.width;
  const u8* source = from.Row(kSize * row) + kSize * column;
  u8* target = to.Row(kSize * row) + kSize * column;
  for (int y = 0; y < kSize; ++y) std::memcpy(target + y * width, source + y * width, kSize);
}

// x and y count chroma samples.
Vector VectorAt(const Planes& planes, int x, int y) {
  const u8 *upper = planes.y.Row(2 * y) + 2 * x, *lower = planes.y.Row(2 * y + 1) + 2 * x;
  return {{upper[0], upper[1], lower[0], lower[1]}, planes.u.Row(y)[x], planes.v.Row(y)[x]};
}

}  // namespace

void KeepSkippedBlocks(const StripPlan& plan, const Planes& before, Planes& planes) {
  // With nothing coded, whole planes are copied instead of single blocks.
  if (plan.smoothBlocks + plan.detailBlocks == 0) {
    planes = before;
    return;
  }
  ForEachBlock(plan, planes, BlockKind::kSkipped, [&](int column, int row) {
    CopyBlock<4>(before.y, column, row, planes.y);
    CopyBlock<2>(before.u, column, row, planes.u);
    CopyBlock<2>(before.v, column, row, planes.v);
  });
}

Vectors DetailVectors(const StripPlan& plan, const Planes& planes) {
  if (plan.detailBlocks == 0) return {};
  // Sized by the plan's count, which must agree with its list of kinds, or the writes below would
  // run past the end.
  Vectors vectors(4 * plan.detailBlocks);
  auto next = vectors.begin();
  ForEachBlock(plan, planes, BlockKind::kDetail, [&](int column, int row) {
    // For the block in column 3 of row 1, quarter 2 is at chroma sample (6, 3), with its luma from
    // (12, 6) on.
    for (int quarter = 0; quarter < 4; ++quarter)
      *next++ = VectorAt(planes, 2 * column + quarter % 2, 2 * row + quarter / 2);
  });
  return vectors;
}

Vectors SmoothVectors(const StripPlan& plan, const Planes& planes) {
  if (plan.smoothBlocks == 0) return {};
  // In halved planes a whole block is 2 x 2 luma samples and one of each chroma plane, so its
  // column and row serve directly as chroma coordinates.
  const Planes halved{Halve(planes.y), Halve(planes.u), Halve(planes.v)};
  Vectors vectors(plan.smoothBlocks);
  auto next = vectors.begin();
  ForEachBlock(plan, planes, BlockKind::kSmooth,
               [&](int column, int row) { *next++ = VectorAt(halved, column, row); });
  return vectors;
}

}  // namespace vq
