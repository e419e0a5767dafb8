/*
 * Fits codebook entries to vectors by alternating a search for the nearest entry with a move of
 * the entries to their centroids. The first pass searches from nothing, and later ones start from
 * each vector's last entry. The entries change in place, after the search, so the distances in the
 * matches belong to the entries as they stood before that last move.
 */
#include "codecs/vq/refinement.h"

#include <algorithm>

namespace vq {
namespace {

constexpr int kMostPasses = 16;

void MoveToCentroids(std::span<const Vector> vectors, const Matches& matches, Vectors& entries) {
  std::vector<Centroid> centroids(entries.size());
  for (std::size_t i = 0; i < vectors.size(); ++i) centroids[matches[i].entry].Add(vectors[i]);
  std::ranges::transform(centroids, entries.begin(), &Centroid::Mean);
}

// A vector's last entry has not moved far, which keeps the search short.
void AssignAgain(std::span<const Vector> vectors, Vectors& entries, Matches& matches) {
  // The entries have moved since these distances were taken, and the search needs the present ones
  // as its bounds.
  for (std::size_t i = 0; i < vectors.size(); ++i)
    matches[i].distance = Distance(vectors[i], entries[matches[i].entry]);
  EntrySearch(entries).FindWithin(vectors, matches);
  MoveToCentroids(vectors, matches, entries);
}

i64 Distortion(const Matches& matches, int farthest) {
  i64 sum = 0;
  for (const Match& match : matches) sum += std::min(match.distance, farthest);
  return sum;
}

}  // namespace

Matches Assign(std::span<const Vector> vectors, Vectors& entries) {
  Matches matches = EntrySearch(entries).Find(vectors);
  MoveToCentroids(vectors, matches, entries);
  return matches;
}

Matches Refine(std::span<const Vector> vectors, Vectors& entries, const Refinement& refinement) {
  Matches matches = Assign(vectors, entries);
  i64 before = Distortion(matches, kFarDistance);
  // Among many vectors and entries, far ones count in full from here on.
  const bool many = vectors.size() >= 256 && entries.size() > 32;
  for (int pass = 0; pass < kMostPasses; ++pass) {
    // A stop here leaves the matches and entries of the pass before.
    if (!refinement.progress.Reach(refinement.firstStep + 2 * pass)) break;
    AssignAgain(vectors, entries, matches);
    const i64 left = Distortion(matches, many ? EntrySearch::kAnyDistance : kFarDistance);
    // Zero is tested first because it would be the divisor. From 1000 to 990 the gain is 10 / 990,
    // about 0.01: enough for 0.005.
    if (left == 0 || static_cast<f64>(before - left) / left < refinement.leastGain) break;
    before = left;
  }
  return matches;
}

}  // namespace vq
