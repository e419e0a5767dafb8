/*
 * Finds a vector for each macroblock in two passes over one map. The first searches the reference
 * plane around the macroblocks in odd columns of odd rows; the second gives each of the others the
 * best of the vectors found next to it, or zero. Errors are compared on a checkerboard of the
 * samples, and a tie goes to the candidate tried first, so the order of candidates is part of the
 * result.
 */
#include "codecs/h261/motion_search.h"

#include <climits>

#include "codecs/macroblocks/block_difference.h"

namespace h261 {
namespace {

using macroblocks::ConstPlane;

constexpr int kGoodEnough = 768;  // 6 for each sample that counts

// One macroblock of the source, and the plane in which its match is looked for.
class Matcher {
 public:
  Matcher(const ConstPlane& source, const ConstPlane& reference, Place place)
      : reference_(reference),
        x_(place.column * kMacroblockSize),
        y_(place.row * kMacroblockSize),
        block_(source.At(x_, y_)) {}

  int Error(MotionVector vector) const {
    return macroblocks::BlockDifference<16, 16, macroblocks::Pattern::kCheckerboard>(
        block_, reference_.At(x_ + vector.x, y_ + vector.y));
  }

  MotionVector HeldInside(MotionVector vector) const {
    return {std::clamp(vector.x, -x_, RoomRight()), std::clamp(vector.y, -y_, RoomBelow())};
  }

  // The search keeps off the picture's last column and row.
  bool MaySearch(MotionVector vector) const {
    return vector.x >= -x_ && vector.x < RoomRight() && vector.y >= -y_ && vector.y < RoomBelow();
  }

 private:
  int RoomRight() const { return reference_.width - kMacroblockSize - x_; }
  int RoomBelow() const { return reference_.height - kMacroblockSize - y_; }

  const ConstPlane& reference_;
  int x_, y_;
  macroblocks::ConstSamples block_;
};

// Keeps the first of the vectors with the smallest error.
struct Best {
  MotionVector vector;
  int error = INT_MAX;

  void Try(const Matcher& matcher, MotionVector candidate) {
    const int candidateError = matcher.Error(candidate);
    if (candidateError < error) *this = {candidate, candidateError};
  }
};

constexpr MotionVector kRing[] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, -1},
                                  {0, 1},   {1, -1}, {1, 0},  {1, 1}};

MotionVector SearchInThreeSteps(const Matcher& matcher) {
  Best best;
  best.Try(matcher, {});
  // A macroblock that hardly changed is settled here without a search. As the zero vector is tried
  // first, it also wins ties.
  if (best.error <= kGoodEnough) return {};
  // The centre stays put for a whole ring and moves only between steps, so a component reaches at
  // most 4 + 2 + 1 = 7. The search ends as soon as the error drops below kGoodEnough.
  for (const int step : {4, 2, 1}) {
    const MotionVector centre = best.vector;
    for (const MotionVector direction : kRing) {
      const MotionVector candidate{centre.x + step * direction.x, centre.y + step * direction.y};
      if (matcher.MaySearch(candidate)) best.Try(matcher, candidate);
      if (best.error < kGoodEnough) return best.vector;
    }
  }
  return best.vector;
}

bool IsSearched(Place place) { return place.column % 2 != 0 && place.row % 2 != 0; }

constexpr Place kUp{0, -1}, kDown{0, 1}, kLeft{-1, 0}, kRight{1, 0};
constexpr Place kUpLeft{-1, -1}, kUpRight{1, -1}, kDownLeft{-1, 1}, kDownRight{1, 1};
constexpr Place kInColumn[] = {kUp, kDown}, kInRow[] = {kLeft, kRight};
constexpr Place kCorners[] = {kUpLeft, kDownRight, kUpRight, kDownLeft};
constexpr Place kCornersBetweenGobs[] = {kUpLeft, kUpRight, kDownLeft, kDownRight};
constexpr Place kCornersAtGobTop[] = {kUpRight, kUpLeft, kDownLeft, kDownRight};

// Where the searched neighbours are, in the order that decides between equal errors.
std::span<const Place> NeighboursOf(PictureFormat format, Place place) {
  // An unsearched place in an odd column lies in an even row, so its searched neighbours are above
  // and below. In an odd row they are to the left and right, and otherwise at the four corners.
  if (place.column % 2 != 0) return kInColumn;
  if (place.row % 2 != 0) return kInRow;
  if (!format.IsCif() || place.column == 0 || place.row == 0) return kCorners;
  // For example, row 6 gives 0, the top of a GOB, and row 8 gives 2, its last row.
  const int rowInGob = place.row % kGobRows;
  if (place.column == kGobColumns - 1 || rowInGob == kGobRows - 1) return kCornersBetweenGobs;
  return rowInGob == 0 ? kCornersAtGobTop : kCorners;
}

MotionVector ChooseAmongNeighbours(const Matcher& matcher, PictureFormat format, Place place,
                                   const MacroblockMap<MotionVector>& vectors) {
  Best best;
  for (const Place offset : NeighboursOf(format, place)) {
    const Place neighbour{place.column + offset.column, place.row + offset.row};
    if (neighbour.column < 0 || neighbour.column >= format.Columns() || neighbour.row < 0 ||
        neighbour.row >= format.Rows())
      continue;
    const MotionVector candidate = matcher.HeldInside(vectors[neighbour]);
    // A vector that the picture's edge cuts down to zero is passed over, because zero is tried
    // last and has to lose ties against the other neighbours.
    const bool lostAtEdge = candidate == MotionVector{} && candidate != vectors[neighbour];
    if (!lostAtEdge) best.Try(matcher, candidate);
  }
  best.Try(matcher, {});
  return best.vector;
}

}  // namespace

void FindMotion(const ConstPlane& source, const ConstPlane& reference,
                MacroblockMap<MotionVector>& vectors) {
  const PictureFormat format{{source.width, source.height}};
  ForEachPlace(format, [&](Place place) {
    if (IsSearched(place)) vectors[place] = SearchInThreeSteps({source, reference, place});
  });
  // Has to wait for the whole first pass, since a place may need neighbours below it or to its
  // right. It reads only searched places, so its own writes do not disturb it.
  ForEachPlace(format, [&](Place place) {
    if (!IsSearched(place))
      vectors[place] = ChooseAmongNeighbours({source, reference, place}, format, place, vectors);
  });
}

}  // namespace h261
