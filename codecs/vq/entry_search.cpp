/*
 * Finds the nearest entry for each vector by squared distance with weighted chroma. The
 * constructor sorts the entries by brightness and lays them out in groups of eight. Find begins
 * with a guess, whose distance FindWithin turns into a run of groups, and a kernel for the
 * processor at hand returns the smallest key of that run. Without SSE2 all entries are compared
 * one by one. The search changes nothing in the object, so the constructor's tables serve any
 * number of calls.
 */
#include "codecs/vq/entry_search.h"

#include <immintrin.h>

#include <cmath>
#include <numeric>

#include "support/avx2.h"

// |x - e|^2 = |x|^2 - 2 x.e + |e|^2, and the first term is the same for all entries. The key of an
// entry is kKeyBias + 256 (|e|^2 - 2 x.e) + its number, so that one minimum finds the distance and
// the entry, and settles ties.
namespace vq {
namespace {

using Group = EntrySearch::Group;

// Makes every key the bits of an ordinary positive float: SSE2 has no minimum of 32-bit integers.
constexpr i32 kKeyBias = 1 << 30;

// The factor -2 x 256, shared out so that both sides stay within 16 bits.
constexpr int kVectorShift = 4, kEntryFactor = -32;

// The three rows hold luma 0 and 1, luma 2 and 3, and the chroma pair. The chroma weight is put on
// this side alone, so that a vector's values need no more than a shift. A luma of 100 on both
// sides becomes 1600 and -3200, whose product is -512 * 100 * 100.
void Place(const Vector& entry, int number, Group& group, int lane) {
  const int weighted[] = {entry.luma[0], entry.luma[1],           entry.luma[2],
                          entry.luma[3], kChromaWeight * entry.u, kChromaWeight * entry.v};
  for (int i = 0; i < 6; ++i)
    group.pairs[i / 2][lane][i % 2] = static_cast<i16>(kEntryFactor * weighted[i]);
  group.keys[lane] = kKeyBias + (Distance(entry, {}) << 8) + number;
}

__m128i Load(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }

i32 SmallestKeySse2(const Vector& vector, EntrySearch::Groups groups) {
  const __m128i x = _mm_slli_epi16(LanesOf(vector), kVectorShift);
  // Each shuffle repeats one pair of the vector in all lanes, to meet the same row of four entries
  // at once.
  const __m128i pairs[] = {_mm_shuffle_epi32(x, 0x00), _mm_shuffle_epi32(x, 0x55),
                           _mm_shuffle_epi32(x, 0xAA)};
  __m128 best = _mm_set1_ps(INFINITY);
  for (const Group& group : groups)
    for (const int lane : {0, 4}) {
      __m128i keys = Load(&group.keys[lane]);
      for (int i = 0; i < 3; ++i)
        keys = _mm_add_epi32(keys, _mm_madd_epi16(pairs[i], Load(&group.pairs[i][lane])));
      best = _mm_min_ps(best, _mm_castsi128_ps(keys));
    }
  // Folds four lanes into one: the upper two onto the lower two, then the second onto the first.
  best = _mm_min_ps(best, _mm_movehl_ps(best, best));
  return _mm_cvtsi128_si32(_mm_castps_si128(_mm_min_ps(best, _mm_shuffle_ps(best, best, 1))));
}

[[gnu::target("avx2")]] i32 SmallestKeyAvx2(const Vector& vector, EntrySearch::Groups groups) {
  // The shuffles below work within each half of the register, so both halves must hold the whole
  // vector.
  const __m256i x = _mm256_slli_epi16(_mm256_broadcastsi128_si256(LanesOf(vector)), kVectorShift);
  const __m256i pairs[] = {_mm256_shuffle_epi32(x, 0x00), _mm256_shuffle_epi32(x, 0x55),
                           _mm256_shuffle_epi32(x, 0xAA)};
  __m256i best = _mm256_set1_epi32(INT32_MAX);
  for (const Group& group : groups) {
    // A row of pairs is 8 * 2 * 2 = 32 bytes, just one register.
    const auto* rows = reinterpret_cast<const __m256i*>(group.pairs);
    __m256i keys = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(group.keys));
    for (int i = 0; i < 3; ++i)
      keys = _mm256_add_epi32(keys, _mm256_madd_epi16(pairs[i], _mm256_loadu_si256(rows + i)));
    best = _mm256_min_epi32(best, keys);
  }
  __m128i half = _mm_min_epi32(_mm256_castsi256_si128(best), _mm256_extracti128_si256(best, 1));
  half = _mm_min_epi32(half, _mm_unpackhi_epi64(half, half));
  return _mm_cvtsi128_si32(_mm_min_epi32(half, _mm_shuffle_epi32(half, 1)));
}

// The reference: all entries, one after the other.
Match FindPlainly(const Vector& vector, std::span<const Vector> entries) {
  const auto square = [](int value) { return value * value; };
  Match best{0, INT32_MAX};
  for (int number = 0; const Vector& entry : entries) {
    int distance = kChromaWeight * (square(vector.u - entry.u) + square(vector.v - entry.v));
    for (int i = 0; i < 4; ++i) distance += square(vector.luma[i] - entry.luma[i]);
    // A strict comparison keeps the lower number on a tie, as the smallest key does in the
    // kernels.
    if (distance < best.distance) best = {number, distance};
    ++number;
  }
  return best;
}

}  // namespace

EntrySearch::EntrySearch(std::span<const Vector> entries)
    : entries_(entries.begin(), entries.end()), darker_{} {
  const int count = static_cast<int>(entries.size());
  for (const Vector& entry : entries) ++darker_[Brightness(entry)];
  std::partial_sum(darker_.begin(), darker_.end(), darker_.begin());
  // A counting sort from the back of each brightness. For brightnesses 5, 3, 5 the sums are 1 at 3
  // and 3 at 5, the order becomes 1, 2, 0, and darker_[5] ends as 1, the number of entries darker
  // than 5. The element past kBrightest keeps the full count.
  for (int number = 0; number < count; ++number)
    sorted_[--darker_[Brightness(entries[number])]] = static_cast<u8>(number);

  // The last entry fills up its group, and that is repeated for runs that end with it.
  const int groupCount = (count + 7) / 8;
  for (int place = 0; place < 8 * groupCount; ++place) {
    const int number = sorted_[std::min(place, count - 1)];
    Place(entries[number], number, groups_[place / 8], place % 8);
  }
  std::fill_n(&groups_[groupCount], kGroupsAtOnce - 1, groups_[groupCount - 1]);
}

// An entry that is about as bright.
Match EntrySearch::Guess(const Vector& vector) const {
  // darker_[b + 1] counts the entries up to brightness b, so the place before it holds the
  // brightest of these. If there is none, the darkest entry serves.
  const int number = sorted_[std::max(darker_[Brightness(vector) + 1] - 1, 0)];
  return {number, Distance(vector, entries_[number])};
}

Match EntrySearch::Find(const Vector& vector) const {
  Match match = Guess(vector);
  FindWithin({&vector, 1}, {&match, 1});
  return match;
}

Matches EntrySearch::Find(std::span<const Vector> vectors) const {
  Matches matches(vectors.size());
  std::ranges::transform(vectors, matches.begin(), [&](const Vector& v) { return Guess(v); });
  FindWithin(vectors, matches);
  return matches;
}

template <auto SmallestKey>
void EntrySearch::SearchRuns(std::span<const Vector> vectors, std::span<Match> matches) const {
  for (std::size_t i = 0; i < vectors.size(); ++i) {
    const int brightness = Brightness(vectors[i]);
    const auto reach = static_cast<int>(std::sqrt(static_cast<f32>(4 * matches[i].distance)));
    const int first = darker_[std::max(brightness - reach, 0)] / 8;
    // The + 1 takes in entries exactly at the upper limit, and the division rounds up to whole
    // groups. The entry known to lie within the distance is in the run, so at least one group is
    // tested.
    const int end = (darker_[std::min(brightness + reach, kBrightest) + 1] + 7) / 8;
    i32 key = INT32_MAX;
    for (int group = first; group < end; group += kGroupsAtOnce)
      key = std::min(key, SmallestKey(vectors[i], Groups(&groups_[group], kGroupsAtOnce)));
    // The shift rounds down, which drops the number even where the rest is negative. Leaving
    // chroma aside, grays 100 and 110 give 48400 - 88000 = -39600, and adding 40000 brings back
    // 400.
    matches[i] = {key & 0xFF, ((key - kKeyBias) >> 8) + Distance(vectors[i], {})};
  }
}

void EntrySearch::FindWithin(std::span<const Vector> vectors, std::span<Match> matches) const {
  if (CpuLevel() >= Cpu::kAvx2)
    RunWithAvx2([&] { SearchRuns<SmallestKeyAvx2>(vectors, matches); });
  else if (CpuLevel() >= Cpu::kSse2)
    SearchRuns<SmallestKeySse2>(vectors, matches);
  else
    std::ranges::transform(vectors, matches.begin(),
                           [&](const Vector& vector) { return FindPlainly(vector, entries_); });
}

}  // namespace vq
