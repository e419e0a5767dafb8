/*
 * Keeps a media's samples as runs of like samples, numbered and timed without gaps from 0. Add
 * gives each run its first sample and time; lookups find a run by either value and cut the wanted
 * part out of it. Find remembers the last run, which the lookups share, so reading in order seldom
 * needs a search.
 */
#include "standin/movies/sample_list.h"

#include <algorithm>

#include "host/movies.h"

namespace {

// Compares bytes per sample by cross-multiplying, which loses no remainder: 100 bytes in 2 samples
// match 150 in 3, as both products are 300.
bool AreAlike(const SampleRun& a, const SampleRun& b) {
  return a.description == b.description && a.duration == b.duration && a.flags == b.flags &&
         u64{a.bytes} * b.samples == u64{b.bytes} * a.samples;
}

}  // namespace

bool SampleRun::IsKey() const { return !(flags & kSampleNotKeyFrame); }

SampleRun SampleRun::Part(u32 index, u32 count) const {
  SampleRun part = *this;
  if (count == samples) return part;
  // Both borders are rounded the same way, so neighbouring parts meet exactly: 10 bytes in 3
  // samples are cut at 3 and 6, into 3, 3 and 4.
  const u64 begin = u64{bytes} * index / samples, end = u64{bytes} * (index + count) / samples;
  part.offset += begin;
  part.bytes = static_cast<u32>(end - begin);
  part.samples = count;
  part.beginsChunk = beginsChunk && index == 0;
  part.first += index;
  part.time += i64{index} * duration;
  return part;
}

Status SampleList::Add(std::vector<SampleRun> runs) {
  // The totals stay local until all runs have passed, so a refused run leaves the list unchanged.
  i64 count = Count(), time = Duration(), keyCount = keyCount_;
  for (SampleRun& run : runs) {
    // The limits are compared with what is left, so that the sums themselves cannot overflow.
    if (run.samples == 0 || run.samples > kMostSamples - count || run.offset > kLastOffset ||
        u64{run.samples} * run.duration > static_cast<u64>(kLongest - time))
      return kBadParameter;
    run.first = count;
    run.time = time;
    count = run.EndSample();
    time = run.EndTime();
    if (run.IsKey()) keyCount += run.samples;
  }
  if (runs_.empty())
    runs_ = std::move(runs);
  else
    runs_.insert(runs_.end(), runs.begin(), runs.end());
  keyCount_ = keyCount;
  return kSuccess;
}

// The last run that does not begin behind the value.
std::size_t SampleList::Find(i64 SampleRun::*begin, i64 value) const {
  // Tries the last run and the one after it before the binary search. The list must not be empty,
  // nor the value lie before its first run, or the index would fall below 0.
  const auto holds = [&](std::size_t index) {
    return index < runs_.size() && runs_[index].*begin <= value &&
           (index + 1 == runs_.size() || value < runs_[index + 1].*begin);
  };
  if (holds(lastFound_)) return lastFound_;
  if (holds(lastFound_ + 1)) return ++lastFound_;
  return lastFound_ = std::ranges::upper_bound(runs_, value, {}, begin) - runs_.begin() - 1;
}

std::optional<SampleRun> SampleList::SampleAt(i64 time) const {
  if (time < 0 || time >= Duration()) return std::nullopt;
  const SampleRun& run = runs_[Find(&SampleRun::time, time)];
  // The duration cannot be 0 here: a run without duration ends where it begins, so Find passes on
  // to a later one.
  return run.Part(static_cast<u32>((time - run.time) / run.duration), 1);
}

// Stops at the end of the run, so it may give fewer samples than asked for; Parts goes on from
// there.
SampleRun SampleList::Part(i64 first, i64 most) const {
  const SampleRun& run = runs_[Find(&SampleRun::first, first)];
  return run.Part(static_cast<u32>(first - run.first),
                  static_cast<u32>(std::min(most, run.EndSample() - first)));
}

std::vector<SampleRun> SampleList::Parts(i64 first, i64 count) const {
  std::vector<SampleRun> parts;
  for (i64 next = first; next < first + count; next = parts.back().EndSample())
    parts.push_back(Part(next, first + count - next));
  return parts;
}

SampleRun SampleList::Alike(i64 first, i64 most, u32 mostBytes) const {
  const SampleRun& pattern = runs_[Find(&SampleRun::first, first)];
  SampleRun alike = Sample(first);
  // Starts empty at `first` and grows run by run. The offset stays that of the first sample, and
  // offsets are not compared, so the bytes need not lie together.
  alike.samples = alike.bytes = 0;
  while (alike.samples < most && alike.EndSample() < Count()) {
    const SampleRun& run = runs_[Find(&SampleRun::first, alike.EndSample())];
    i64 room = most - alike.samples;
    // How many samples still fit: with 1000 bytes left and 10 samples in 4000, it is 2. If not
    // even the first fits, the result has no samples. Runs without bytes skip the division.
    if (run.bytes != 0)
      room = static_cast<i64>(
          std::min<u64>(room, u64{mostBytes - alike.bytes} * run.samples / run.bytes));
    if (room == 0 || !AreAlike(run, pattern)) break;
    const SampleRun part = Part(alike.EndSample(), room);
    alike.samples += part.samples;
    alike.bytes += part.bytes;
  }
  return alike;
}

i64 SampleList::KeyAtOrBefore(i64 number, i64 first) const {
  // Goes back from the run that holds `number`. Flags apply to a whole run, so a key run yields
  // `number` itself or its own last sample: with keys 0-3 and others 4-9, number 6 gives 3. The
  // result is never before `first`, which is also the answer when no key is found.
  for (std::size_t index = Find(&SampleRun::first, number) + 1;
       index-- > 0 && runs_[index].EndSample() > first;)
    if (runs_[index].IsKey())
      return std::max(first, std::min(number, runs_[index].EndSample() - 1));
  return first;
}
