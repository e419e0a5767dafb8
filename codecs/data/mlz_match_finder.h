#pragma once

#include <array>
#include <span>

#include "codecs/data/mlz_format.h"

namespace mlz {

// Finds earlier occurrences of the bytes at a position. All positions whose first three bytes have
// the same hash form a chain from the newest to the oldest. Of a run of one byte only its end is
// there, so that the chain leads from run to run.
class MatchFinder {
 public:
  void Start(std::span<const u8> source);

  // The longest match for the bytes at the position, the nearest one of several; length 0 when no
  // token could use it. After kMostTried candidates the best one so far will do, which bounds the
  // time on data that keep repeating their first bytes.
  Match Find(u32 position) const;

  // Makes a position known. Every position is inserted once, in order, after it was searched for.
  void Insert(u32 position);

 private:
  static constexpr u32 kHashBits = 16;
  static constexpr int kMostTried = 64;

  // Of the word's upper three bytes: where the source has only three left, a word can still be
  // loaded from one byte before them.
  static u32 Hash(u32 word);

  // Positions are stored plus 1; 0 ends a chain.
  std::span<const u8> source_;
  std::array<u32, 1 << kHashBits> newest_;  // by hash
  std::array<u32, kFarthest> older_;        // by position, of the last kFarthest ones
};

}  // namespace mlz
