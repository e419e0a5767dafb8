#include "codecs/data/mlz_match_finder.h"

#include <algorithm>
#include <bit>

#include "support/byte_order.h"

namespace mlz {

namespace {

u32 CommonLength(const u8* a, const u8* b, u32 limit) {
  u32 length = 0;
  for (; length + 8 <= limit; length += 8) {
    const u64 difference = LoadLittle<u64>(a + length) ^ LoadLittle<u64>(b + length);
    if (difference != 0) return length + std::countr_zero(difference) / 8;
  }
  while (length < limit && a[length] == b[length]) ++length;
  return length;
}

}  // namespace

void MatchFinder::Start(std::span<const u8> source) {
  source_ = source;
  newest_.fill(0);
}

u32 MatchFinder::Hash(u32 word) { return (word & 0xFFFFFF00) * 0x9E3779B1 >> (32 - kHashBits); }

Match MatchFinder::Find(u32 position) const {
  const u32 limit = static_cast<u32>(std::min<std::size_t>(source_.size() - position, kLongest));
  if (position == 0 || limit < kShortest) return {};
  const u8* const wanted = &source_[position];
  Match best{kShortest - 1, 0};

  // An earlier run of the same byte matches best from where as much of it is left as here. The
  // chain has the place where three bytes are left.
  u32 ahead = 0;
  if (wanted[0] == wanted[1] && wanted[0] == wanted[2]) {
    const u32 run = 1 + CommonLength(wanted, wanted + 1, limit - 1);
    if (wanted[-1] == wanted[0]) best = {run, 1};
    if (best.length == limit) return best;
    ahead = run - kShortest;
  }

  const u32 farthest = std::min(position, kFarthest);
  u32 candidate = newest_[Hash(LoadLittle<u32>(wanted - 1))];
  for (int tried = 0; candidate != 0 && tried < kMostTried; ++tried) {
    const u32 distance = position + 1 + ahead - candidate;
    if (distance > farthest) break;
    const u8* const found = wanted - distance;
    // Only a candidate that agrees where the best one ends can be longer.
    if (LoadLittle<u16>(found + best.length - 1) == LoadLittle<u16>(wanted + best.length - 1)) {
      const Match match{CommonLength(found, wanted, limit), distance};
      if (match.length > best.length && (match.FitsShort() || match.FitsLong())) best = match;
      if (best.length == limit) break;
    }
    candidate = older_[(candidate - 1) % kFarthest];
  }
  return best.distance == 0 ? Match{} : best;
}

void MatchFinder::Insert(u32 position) {
  if (source_.size() - position <= kShortest) return;  // no search comes after it
  const u32 word = LoadLittle<u32>(&source_[position]);
  if (word == std::rotl(word, 8)) return;  // inside a run
  u32& newest = newest_[Hash(word << 8)];
  older_[position % kFarthest] = newest;
  newest = position + 1;
}

}  // namespace mlz
