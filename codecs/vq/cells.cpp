/*
 * Divides the vectors of one cell between its own entry and a second one, then moves both entries
 * to the centroids of what they received. Members are handled as places in the shared list of
 * vectors and stay in rising order.
 */
#include "codecs/vq/cells.h"

#include <algorithm>

namespace vq {
namespace {

// The distortion passed in was measured against the entry as it was before this move.
void Settle(std::span<const Vector> vectors, std::span<const u32> members, i64 distortion,
            Cell& cell) {
  Centroid centroid;
  for (const u32 member : members) centroid.Add(vectors[member]);
  cell.entry = centroid.Mean();
  cell.count = static_cast<int>(members.size());
  cell.distortion = distortion;
}

}  // namespace

void Split(std::span<const Vector> vectors, Cell& source, Cell& target) {
  // If all members equal the entry, no seed is found and none of them leaves.
  const auto seed = std::ranges::find_if(
      source.members, [&](u32 member) { return vectors[member] != source.entry; });
  if (seed != source.members.end()) target.entry = vectors[*seed];

  // Which way a vector goes cannot be foreseen, so this loop has no branch.
  std::vector<u32>& staying = source.members;
  std::vector<u32> leaving(staying.size());
  std::size_t stay = 0, leave = 0;
  i64 distortion = 0, targetDistortion = 0;
  for (const u32 member : staying) {
    const int here = Distance(vectors[member], source.entry);
    const int there = Distance(vectors[member], target.entry);
    const int leaves = there < here, distance = std::min({here, there, kFarDistance});
    // Each member is written to both lists, but only one index advances; a tie stays. Writing in
    // place is possible because stay cannot overtake the reading position.
    staying[stay] = leaving[leave] = member;
    stay += 1 - leaves;
    leave += leaves;
    distortion += distance;
    targetDistortion += distance & -leaves;
  }
  staying.resize(stay);
  leaving.resize(leave);
  Settle(vectors, staying, distortion - targetDistortion, source);
  Settle(vectors, leaving, targetDistortion, target);

  const auto earlier = leaving.insert(leaving.end(), target.members.begin(), target.members.end());
  std::inplace_merge(leaving.begin(), earlier, leaving.end());
  target.members = std::move(leaving);
}

}  // namespace vq
