#include "codecs/vq/initial_entries.h"

#include <algorithm>

#include "codecs/vq/cells.h"
#include "codecs/vq/format.h"

namespace vq {
namespace {

constexpr int kActivityClasses = 4;

int ActivityClass(const Vector& vector) {
  const auto mean = static_cast<i16>((Brightness(vector) + 2) >> 2);
  const int activity = Distance(vector, {{mean, mean, mean, mean}, vector.u, vector.v});
  return (activity >= 16) + (activity >= 256) + (activity >= 4096);
}

// An empty cell, or else the one that is missed least.
Cell& SpareCell(std::span<Cell> cells) {
  const auto empty = std::ranges::find(cells, 0, &Cell::count);
  return empty != cells.end() ? *empty : *std::ranges::min_element(cells, {}, &Cell::distortion);
}

// Appends up to share entries for the members. A third more splits are made than there are cells,
// which moves entries from where they do little to where they do most.
void GrowEntries(std::span<const Vector> vectors, std::vector<u32> members, int share,
                 Vectors& entries) {
  std::vector<Cell> cells(share);
  const int count = static_cast<int>(members.size());
  cells[0] = {vectors[members[0]], std::move(members), count, INT32_MAX};
  for (int splits = 1; splits < 4 * share / 3; ++splits) {
    Cell* source = WorstCell(cells, [&](std::size_t number) { return cells[number].count > 1; });
    Cell& target = SpareCell(cells);
    if (!source || source == &target) break;
    Split(vectors, *source, target);
  }
  for (const Cell& cell : cells)
    if (cell.count > 0 && entries.size() < kMostEntries) entries.push_back(cell.entry);
}

}  // namespace

Vectors InitialEntries(std::span<const Vector> vectors, int wanted) {
  if (std::ssize(vectors) <= wanted) return {vectors.begin(), vectors.end()};
  std::array<std::vector<u32>, kActivityClasses> classes;
  for (u32 i = 0; i < vectors.size(); ++i) classes[ActivityClass(vectors[i])].push_back(i);

  Vectors entries;
  i64 remaining = std::ssize(vectors);
  for (std::vector<u32>& members : classes) {
    const i64 count = std::ssize(members);
    if (count > 1) {
      const i64 share =
          std::min<i64>(count * (wanted - std::ssize(entries)) / remaining, wanted - 4);
      GrowEntries(vectors, std::move(members), static_cast<int>(std::max<i64>(share, 2)), entries);
    }
    remaining -= count;
  }
  return entries;
}

}  // namespace vq
