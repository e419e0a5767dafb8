#pragma once

#include <optional>
#include <span>
#include <vector>

#include "support/status.h"

// Samples that lie back to back and last equally long: what one adding call hands over. Sample i
// begins at byte bytes x i / samples, so frames of compressed sound read back in whole packets.
struct SampleRun {
  u64 offset = 0;  // in the place of its description
  u32 bytes = 0;   // of all its samples
  u32 samples = 1;
  u32 duration = 0;          // of one sample
  i32 displayOffset = 0;     // display time less decode time
  u32 flags = 0;             // SampleFlag
  u32 description = 0;       // from 0
  bool beginsChunk = false;  // in a file, although it may lie right behind the run before it

  // Where it stands in its list, which fills these in.
  i64 first = 0;
  i64 time = 0;

  bool IsKey() const;
  i64 EndSample() const { return first + samples; }
  i64 EndTime() const { return time + i64{samples} * duration; }
  // `count` of its samples, from the index-th on.
  SampleRun Part(u32 index, u32 count) const;
};

// The samples of a media or a sample table, numbered from 0. Runs are only added at the end, so
// each knows where it begins, and a look-up is a binary search; walking in order needs none.
class SampleList {
 public:
  static constexpr i64 kMostSamples = UINT32_MAX;  // what a file can count
  static constexpr i64 kLongest = i64{1} << 56;    // leaves room for sums of times
  static constexpr u64 kLastOffset = u64{1} << 62;

  std::span<const SampleRun> Runs() const { return runs_; }
  i64 Count() const { return runs_.empty() ? 0 : runs_.back().EndSample(); }
  i64 KeyCount() const { return keyCount_; }
  i64 Duration() const { return runs_.empty() ? 0 : runs_.back().EndTime(); }

  // Adds all or none: kBadParameter for an empty run, and beyond the limits above.
  Status Add(std::vector<SampleRun> runs);

  // The sample that holds a media time, as a run of one; nothing outside the list.
  std::optional<SampleRun> SampleAt(i64 time) const;

  // The rest take numbers of samples that exist.

  // Up to `most` samples from one on, as far as its run goes.
  SampleRun Part(i64 first, i64 most) const;
  SampleRun Sample(i64 number) const { return Part(number, 1); }
  // That many samples from one on, run by run.
  std::vector<SampleRun> Parts(i64 first, i64 count) const;
  // Up to `most` samples within `mostBytes`, while description, duration, flags and bytes a sample
  // stay the same. They need not lie back to back, and may be none.
  SampleRun Alike(i64 first, i64 most, u32 mostBytes) const;
  // The last key frame from `first` on that is not behind a sample; `first` when there is none.
  i64 KeyAtOrBefore(i64 number, i64 first) const;

 private:
  std::size_t Find(i64 SampleRun::*begin, i64 value) const;

  std::vector<SampleRun> runs_;
  i64 keyCount_ = 0;
  mutable std::size_t lastFound_ = 0;
};
