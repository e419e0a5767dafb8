/*
 * Builds a strip's codebook, either afresh or by changing part of the one the decoder holds, and
 * gives each vector its entry's number. A fresh codebook is trained, stripped of idle entries and
 * sent whole. An update frees some entries, trains those alone, assigns all vectors again and
 * sends what is both used and new to the decoder. The codebook passed in follows what was sent, so
 * it must be handed on from strip to strip.
 */
#include "codecs/vq/codebook.h"

#include <algorithm>
#include <numeric>

#include "codecs/vq/cells.h"
#include "codecs/vq/initial_entries.h"

namespace vq {
namespace {

constexpr Vector kMidGray{{128, 128, 128, 128}, 128, 128};

EntrySet UsedEntries(const Matches& matches) {
  std::array<bool, kMostEntries> isUsed{};
  for (const Match& match : matches) isUsed[match.entry] = true;
  EntrySet used;
  for (int number = 0; number < kMostEntries; ++number) used[number] = isUsed[number];
  return used;
}

// Chooses the entries of a codebook that may change, the free ones, and finds their new values.
class Renewal {
 public:
  // Entries from known on are new.
  Renewal(std::span<const Vector> vectors, const Codebook& codebook, std::size_t known)
      : vectors_(vectors), codebook_(codebook), cells_(codebook.entries.size()) {
    // Only known entries are searched; the cells behind them start without members and so count as
    // unused. Members are added in rising order, which the merge in Split relies on.
    const auto entries = std::span(codebook.entries).first(known);
    for (std::size_t number = 0; number < known; ++number) cells_[number].entry = entries[number];
    for (u32 i = 0; const Match& match : EntrySearch(entries).Find(vectors)) {
      cells_[match.entry].members.push_back(i++);
      cells_[match.entry].distortion += std::min(match.distance, kFarDistance);
    }
  }

  // Unused entries are spent first, and used ones only for what is then left of the count.
  EntrySet Free(int count) {
    // The order matters: splitting needs the freed cells. If 32 may change and 20 unused ones
    // receive vectors, 12 used ones follow. A free cell that received none does not count.
    FreeUnused(count);
    FreeWorst(count - SplitIntoFree());
    return free_;
  }

  // All entries, the free ones trained on their vectors.
  Vectors Retrain(const Refinement& refinement) const {
    // Training sees the members of the free cells only, so that the held entries' vectors do not
    // pull on them, unless there are too few vectors in all.
    constexpr std::size_t kFewVectors = 128;  // fewer are all trained on
    Vectors trained, theirs;
    for (std::size_t number = 0; number < cells_.size(); ++number) {
      if (!free_[number]) continue;
      trained.push_back(cells_[number].entry);
      for (const u32 member : cells_[number].members) theirs.push_back(vectors_[member]);
    }
    if (free_.any()) Refine(vectors_.size() < kFewVectors ? vectors_ : theirs, trained, refinement);

    Vectors entries(cells_.size());
    // The trained entries lie close together, so next advances only at free numbers.
    for (std::size_t number = 0, next = 0; number < cells_.size(); ++number)
      entries[number] = free_[number] ? trained[next++] : cells_[number].entry;
    return entries;
  }

 private:
  // Those that changed most often go first: the others are likelier to be needed again.
  void FreeUnused(int count) {
    // The sort is stable: among entries changed equally often, the lower number goes first.
    std::vector<int> order(cells_.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(),
                             [&](int number) { return codebook_.updates[number]; });
    for (const int number : order) {
      if (!cells_[number].members.empty()) continue;
      if (count-- == 0) break;
      free_.set(number);
      cells_[number].entry = {};
    }
  }

  Cell* WorstHeld() {
    return WorstCell(cells_, [&](std::size_t number) { return !free_[number]; });
  }

  // Answers the number of splits. A held entry gives vectors away, but does not move.
  int SplitIntoFree() {
    // Each free cell takes vectors from the held cell with the largest distortion. Once no held
    // cell has any, cells filled earlier in this loop may be split in turn. The target cannot be
    // chosen as its own source, as it is still empty and has no distortion.
    int splits = 0;
    for (std::size_t target = 0; target < cells_.size(); ++target) {
      if (!free_[target]) continue;
      Cell* const held = WorstHeld();
      Cell* const source = held ? held : WorstCell(cells_, [](std::size_t) { return true; });
      if (!source) break;
      const Vector before = source->entry;
      Split(vectors_, *source, cells_[target]);
      // Split moved the entry to its centroid, but the decoder keeps the old value of an entry
      // that is not free. The distortion was measured against that old value and stays right.
      if (held) held->entry = before;
      if (cells_[target].members.empty()) break;
      ++splits;
    }
    return splits;
  }

  // Marking a cell as free takes it out of WorstHeld, so each round finds another. Cells without
  // distortion are left alone, even if the count is not used up.
  void FreeWorst(int count) {
    for (; count > 0; --count) {
      const Cell* worst = WorstHeld();
      if (!worst) break;
      free_.set(worst - cells_.data());
    }
  }

  std::span<const Vector> vectors_;
  const Codebook& codebook_;
  std::vector<Cell> cells_;
  EntrySet free_;
};

void Grow(Codebook& codebook, std::size_t size) {
  codebook.entries.resize(size, kMidGray);
  codebook.updates.resize(size, Codebook::kNeverSent);
}

// Sends the entries that are used, if they are free or the decoder lacks them.
CodedVectors Send(const Vectors& entries, const Matches& matches, EntrySet free,
                  Codebook& codebook) {
  // Starts from all used entries and takes out those the decoder already has. A free entry that no
  // vector chose is not sent, and the codebook then keeps its old value, because the decoder does
  // too.
  CodedVectors coded{UsedEntries(matches), std::vector<u8>(matches.size())};
  for (std::size_t number = 0; number < entries.size(); ++number) {
    if (!free[number] && codebook.updates[number] != Codebook::kNeverSent) coded.sent.reset(number);
    if (!coded.sent[number]) continue;
    codebook.entries[number] = entries[number];
    ++codebook.updates[number];
  }
  std::ranges::transform(matches, coded.numbers.begin(), &Match::entry);
  return coded;
}

// Closes the gaps in place: if 0, 2 and 5 are used, they become 0, 1 and 2. An entry only moves to
// a lower place, so none is overwritten before it is read. The matches are renumbered to follow.
void DropUnused(Vectors& entries, Matches& matches) {
  const EntrySet used = UsedEntries(matches);
  std::array<int, kMostEntries> newNumbers{};
  int kept = 0;
  for (std::size_t number = 0; number < entries.size(); ++number) {
    if (!used[number]) continue;
    entries[kept] = entries[number];
    newNumbers[number] = kept++;
  }
  entries.resize(kept);
  for (Match& match : matches) match.entry = newNumbers[match.entry];
}

}  // namespace

CodedVectors TrainCodebook(std::span<const Vector> vectors, int size, const Refinement& refinement,
                           Codebook& codebook) {
  // Cleared even when there are no vectors, which makes a later update train from nothing.
  codebook = {};
  if (vectors.empty()) return {};
  Vectors entries = InitialEntries(vectors, size);
  Matches matches = Refine(vectors, entries, refinement);
  DropUnused(entries, matches);
  Grow(codebook, entries.size());
  // No entry is marked free, but none has been sent yet either, so all of them go out.
  return Send(entries, matches, {}, codebook);
}

CodedVectors UpdateCodebook(std::span<const Vector> vectors, int size, const Refinement& refinement,
                            Codebook& codebook) {
  // Without vectors an update leaves the codebook as it is, for later strips.
  if (vectors.empty()) return {};
  const std::size_t known = codebook.entries.size();
  if (known == 0) return TrainCodebook(vectors, size, refinement, codebook);

  // There is no use for more new entries than vectors. With 250 known and 32 to add, the codebook
  // stops at its limit of 256.
  const std::size_t added = std::min<std::size_t>(vectors.size(), size);
  // Growing comes first because Renewal makes one cell for each place in the codebook, the new
  // ones included.
  Grow(codebook, std::min<std::size_t>(known + added, kMostEntries));
  Renewal renewal(vectors, codebook, known);
  const EntrySet free = renewal.Free(size);
  Vectors entries = renewal.Retrain(refinement);
  // Training may have seen only some of the vectors and moved the free entries, so every vector
  // looks for its nearest entry again, held ones included.
  const Matches matches = Assign(vectors, entries);
  return Send(entries, matches, free, codebook);
}

}  // namespace vq
