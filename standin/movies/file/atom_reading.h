#pragma once

#include <algorithm>

#include "support/atoms.h"
#include "support/status.h"

// What the readers of a movie's atoms share.
namespace movie_file {

// Ends the reading; ReadMovieAtom answers the status.
struct Refusal {
  Status status;
};

inline void Require(bool holds, Status otherwise = kDamagedMovie) {
  if (!holds) throw Refusal{otherwise};
}

// The atoms in another one, which they must fill.
class Children {
 public:
  explicit Children(std::span<const u8> contents) {
    AtomWalker walker(contents);
    while (const auto atom = walker.Next()) all_.push_back(*atom);
    Require(!walker.Damaged());
  }

  std::span<const AtomView> All() const { return all_; }

  std::optional<std::span<const u8>> Find(FourCC type) const {
    const auto found = std::ranges::find(all_, type, &AtomView::type);
    return found == all_.end() ? std::nullopt : std::optional(found->data);
  }

  std::span<const u8> Get(FourCC type) const {
    const auto found = Find(type);
    Require(found.has_value());
    return *found;
  }

 private:
  std::vector<AtomView> all_;
};

// Reads a count, and gives the entries that it counts.
inline ByteReader TakeEntries(ByteReader& atom, std::size_t entrySize) {
  const u32 count = atom.Big<u32>();
  Require(atom.Ok() && count <= atom.Remaining() / entrySize);
  return ByteReader(atom.Take(count * entrySize));
}

}  // namespace movie_file
