#pragma once

#include <array>
#include <numeric>
#include <vector>

#include "support/types.h"

namespace audio::qdm2 {

// Orders things by a key, the largest first; equal ones stay as they were added. It is a radix
// sort, and allocates nothing within its capacity.
class Ranking {
 public:
  struct Entry {
    u32 key;
    u32 index;  // the caller's
  };

  explicit Ranking(int capacity) {
    entries_.reserve(capacity);
    spare_.reserve(capacity);
  }

  void Clear() { entries_.clear(); }
  void Add(u32 key, u32 index) { entries_.push_back({key, index}); }

  const std::vector<Entry>& Sorted() {
    u32 usedBits = 0;
    for (const Entry& entry : entries_) usedBits |= entry.key;
    for (int shift = 0; shift < 32 && usedBits >> shift != 0; shift += 8) SortByByte(shift);
    return entries_;
  }

 private:
  void SortByByte(int shift) {
    const auto binOf = [shift](const Entry& entry) { return ~entry.key >> shift & 0xFF; };
    std::array<u32, 256> next{};
    for (const Entry& entry : entries_) ++next[binOf(entry)];
    std::exclusive_scan(next.begin(), next.end(), next.begin(), 0u);
    spare_.resize(entries_.size());
    for (const Entry& entry : entries_) spare_[next[binOf(entry)]++] = entry;
    entries_.swap(spare_);
  }

  std::vector<Entry> entries_, spare_;
};

}  // namespace audio::qdm2
