#pragma once

#include <span>

#include "codecs/vq/format.h"
#include "codecs/vq/vector.h"

namespace vq {

struct Match {
  int entry, distance;

  bool operator==(const Match&) const = default;
};
using Matches = std::vector<Match>;

// Finds the nearest of 1 to kMostEntries entries; of equally near ones the first.
//
// An entry whose brightness differs from a vector's by b is at least b * b / 4 away. The entries
// are therefore sorted by brightness, and the distance to any one of them leaves only a short run
// that can be nearer. That run is tested in groups of eight entries, and four groups at a time:
// most runs are no longer, and a processor cannot foretell where they end.
class EntrySearch {
 public:
  static constexpr int kAnyDistance = (4 + 2 * kChromaWeight) * 255 * 255;

  // Eight entries, laid out for the multiply-add of pairs.
  struct Group {
    i16 pairs[3][8][2];
    i32 keys[8];
  };

  static constexpr int kGroupsAtOnce = 4;
  using Groups = std::span<const Group, kGroupsAtOnce>;

  explicit EntrySearch(std::span<const Vector> entries);

  Match Find(const Vector& vector) const;
  Matches Find(std::span<const Vector> vectors) const;

  // Each match comes in with a distance within which an entry is known to lie, the smaller the
  // faster, and goes out as the nearest.
  void FindWithin(std::span<const Vector> vectors, std::span<Match> matches) const;

 private:
  static constexpr int kBrightest = 4 * 255;

  Match Guess(const Vector& vector) const;

  template <auto SmallestKey>
  void SearchRuns(std::span<const Vector> vectors, std::span<Match> matches) const;

  Vectors entries_;
  std::array<u8, kMostEntries> sorted_;     // entry numbers, the darkest first
  std::array<u16, kBrightest + 2> darker_;  // how many entries are darker than each brightness
  std::array<Group, kMostEntries / 8 + kGroupsAtOnce - 1> groups_;
};

}  // namespace vq
