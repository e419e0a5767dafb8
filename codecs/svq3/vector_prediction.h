#pragma once

#include "codecs/macroblocks/vector_median.h"
#include "codecs/svq3/block_map.h"

// What the vectors around a partition say about its own. All are in sixths of a pel.
namespace svq3 {

// Null where the slice has none.
struct NeighbourVectors {
  NeighbourVectors(const BlockMap& map, Position at, int width)
      : left(map.Find(at.x - 4, at.y)),
        above(map.Find(at.x, at.y - 4)),
        aboveRight(map.Find(at.x + width, at.y - 4)),
        aboveLeft(map.Find(at.x - 4, at.y - 4)) {}

  // Before it is held within the picture.
  MotionVector Predictor() const {
    const MotionVector a = left ? left->Vector() : MotionVector{};
    const BlockMap::Block* const third = Third();
    if (!above || !third) return a;
    return Median(a, above->Vector(), third->Vector());
  }
  const BlockMap::Block* Third() const { return aboveRight || !left ? aboveRight : aboveLeft; }

  const BlockMap::Block *left, *above, *aboveRight, *aboveLeft;
};

// The nearest step of the grid; halves go up.
template <Grid Step>
constexpr MotionVector OnGrid(MotionVector sixths) {
  constexpr int kBias = 1 << 16;  // makes the division round down
  const auto nearest = [](int value) {
    return static_cast<int>(static_cast<unsigned>(value + Step / 2 + kBias * Step) / Step) - kBias;
  };
  return {nearest(sixths.x), nearest(sixths.y)};
}

// How far a macroblock's search should look, by how much its neighbours disagree.
enum class Unrest {
  kCalm,    // walks from the predictor
  kUneasy,  // tries the neighbours' vectors first
  kWild,    // also a wide ring, and walks in longer steps
};

inline Unrest UnrestAround(const BlockMap& map, Position at) {
  const NeighbourVectors near(map, at, kMacroblockSize);
  const auto spread = [](const BlockMap::Block* a, const BlockMap::Block* b) {
    return std::max(std::abs(a->x - b->x), std::abs(a->y - b->y));
  };
  constexpr int kCalmSpread = 2 * kWholePel, kUneasySpread = 3 * kWholePel;
  if (near.left && near.above && near.Third()) {
    const int most = std::max(spread(near.left, near.above), spread(near.left, near.Third()));
    if (most <= kCalmSpread) return Unrest::kCalm;
    return most <= kUneasySpread ? Unrest::kUneasy : Unrest::kWild;
  }
  // Two that agree are no reason for calm.
  const auto* const one = near.left ? near.left : near.aboveRight;
  const auto* const other =
      near.above || !near.left ? near.above : map.Find(at.x - kMacroblockSize - 4, at.y);
  return one && other && spread(one, other) <= kUneasySpread ? Unrest::kUneasy : Unrest::kWild;
}

}  // namespace svq3
