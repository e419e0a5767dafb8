/*
 * Finds for each macroblock the vectors with the least sum of absolute differences against the
 * reference. Run goes row by row and hands each whole-block vector on as the hint for the next
 * macroblock. SearchWhole starts from standing still and stops as soon as the error is good
 * enough; SearchQuadrants follows where it is not. Both use BlockSearch, which keeps the best
 * vector so far, in half samples, while its limits are in whole ones.
 */
#include "codecs/svq1/motion_search.h"

#include <bit>

#include "codecs/macroblocks/block_difference.h"
#include "codecs/macroblocks/block_sums.h"

namespace svq1 {
namespace {

constexpr int kFastStep = 4, kQuadrantRadius = 2;

// The search for one block. Of vectors that are equally good, the first that is tried stays.
template <int Size>
class BlockSearch {
 public:
  // The limits keep the block inside the plane: in a plane 80 wide, a macroblock at 64 may go 15
  // to the left and 0 to the right. error_ is declared last because ErrorAt needs source_ and
  // still_ set.
  BlockSearch(const MotionSearch& search, MotionVector corner)
      : search_(search),
        corner_(corner),
        source_(search.source.At(corner.x, corner.y)),
        still_(search.reference.At(2 * corner.x, 2 * corner.y)),
        least_{-std::min(search.range, corner.x), -std::min(search.range, corner.y)},
        most_{std::min(search.range, search.source.width - Size - corner.x),
              std::min(search.range, search.source.height - Size - corner.y)},
        error_(ErrorAt(still_)) {}

  MotionVector Vector() const { return vector_; }
  int Error() const { return error_; }

  // Every whole vector. The hint changes nothing but the time: none is tried that must be worse.
  void TryAll(MotionVector hint) {
    const int ofHint = ErrorAt(still_.At(std::clamp(hint.x >> 1, least_.x, most_.x),
                                         std::clamp(hint.y >> 1, least_.y, most_.y)));
    // One more than the hint's error, since Try takes only what is strictly less. With 900
    // standing still and 500 at the hint, the bound is 501, and the grid, which passes the hint's
    // place, is sure to set a vector that matches the error.
    error_ = std::min(error_, ofHint + 1);
    TryGrid(search_.range, 1);
  }

  // Ever finer grids, each as wide as a step of the one before, and all around the block itself.
  void TryGrids(int firstStep) {
    // For a range of 15 and a first step of 4, the grids are 15 by 4, 4 by 2 and 2 by 1.
    for (int radius = search_.range, step = firstStep; step > 0; radius = step, step /= 2)
      TryGrid(radius, step);
  }

  void TryWholeAround(MotionVector vector, int radius) {
    const int x = vector.x >> 1, y = vector.y >> 1;
    for (int down = std::max(y - radius, least_.y); down <= std::min(y + radius, most_.y); ++down)
      for (int right = std::max(x - radius, least_.x); right <= std::min(x + radius, most_.x);
           ++right)
        Try({2 * right, 2 * down}, still_.At(right, down));
  }

  void TryHalves() {
    // A copy, because Try moves vector_ while the loops still run around the old centre.
    const MotionVector whole = vector_;
    for (int y = std::max(whole.y - 1, 2 * least_.y); y <= std::min(whole.y + 1, 2 * most_.y); ++y)
      for (int x = std::max(whole.x - 1, 2 * least_.x); x <= std::min(whole.x + 1, 2 * most_.x);
           ++x)
        Try({x, y}, search_.reference.At(2 * corner_.x + x, 2 * corner_.y + y));
  }

 private:
  int ErrorAt(ConstSamples prediction) const {
    return macroblocks::BlockDifference<Size, Size>(source_, prediction);
  }

  void Try(MotionVector vector, ConstSamples prediction) {
    if (const int error = ErrorAt(prediction); error < error_) error_ = error, vector_ = vector;
  }

  void TryGrid(int radius, int step) {
    static_assert(Size == kMacroblockSize);
    const macroblocks::QuadrantSums quadrants(source_);
    u32 columns = 0;  // bit 0 is least_.x
    // Starts at -radius even where that is out of bounds, so the grid's phase doesn't depend on
    // the edge. With step 4 and least_.x at 0, columns 1, 5, 9 and 13 are set. A range of 15 needs
    // 31 bits at most.
    for (int x = -radius; x <= std::min(radius, most_.x); x += step)
      if (x >= least_.x) columns |= 1u << (x - least_.x);
    for (int y = -radius; y <= std::min(radius, most_.y); y += step) {
      if (y < least_.y) continue;
      const auto sums = search_.referenceSums.At(corner_.x + least_.x, corner_.y + y);
      // Sums of 8 x 8 blocks can rule a column out, as two sums never differ by more than the sum
      // of absolute differences. The bound is read once a row, and clearing the lowest bit takes
      // the columns from left to right.
      for (u32 left = columns & quadrants.FindNear(sums, error_); left != 0; left &= left - 1) {
        const int x = least_.x + std::countr_zero(left);
        Try({2 * x, 2 * y}, still_.At(x, y));
      }
    }
  }

  const MotionSearch& search_;
  const MotionVector corner_;
  const ConstSamples source_, still_;
  const MotionVector least_, most_;  // whole samples
  MotionVector vector_;
  int error_;
};

void SearchQuadrants(const MotionSearch& search, MotionVector corner, Motion& motion) {
  motion.quadrantsError = 0;
  for (int q = 0; q < 4; ++q) {
    const MotionVector offset = CornerOfQuadrant(q);
    BlockSearch<kQuadrantSize> block(search, {corner.x + offset.x, corner.y + offset.y});
    // A quadrant gets a quarter of the allowance. If standing still is within it, only the half
    // samples around zero are tried.
    if (block.Error() > search.goodEnough / 4) block.TryWholeAround(motion.whole, kQuadrantRadius);
    block.TryHalves();
    motion.quadrants[q] = block.Vector();
    motion.quadrantsError += block.Error();
  }
}

Motion SearchWhole(const MotionSearch& search, MotionVector corner, MotionVector hint) {
  BlockSearch<kMacroblockSize> block(search, corner);
  const int stillError = block.Error();
  if (block.Error() > search.goodEnough)
    search.fast ? block.TryGrids(kFastStep) : block.TryAll(hint);
  if (block.Error() > search.goodEnough) block.TryHalves();
  // The quadrants are left at zero vectors, whose error together is that of standing still, so the
  // pair is consistent even if SearchQuadrants never runs.
  return {block.Vector(), {}, stillError, block.Error(), stillError};
}

}  // namespace

i64 MotionSearch::Run(const Macroblocks& all) const {
  i64 errors = 0;
  MotionVector hint;
  ForEachMacroblock(all, [&](Place place, Macroblock& macroblock) {
    Motion& motion = macroblock.motion = SearchWhole(*this, place.Corner(), hint);
    hint = motion.whole;
    const bool isGood = motion.wholeError <= goodEnough;
    if (!isGood) SearchQuadrants(*this, place.Corner(), motion);
    errors += isGood ? motion.wholeError : motion.quadrantsError;
  });
  return errors;
}

}  // namespace svq1
