#pragma once

#include <span>
#include <vector>

#include "support/status.h"

struct TimeSpan {
  i64 begin, end;

  i64 Length() const { return end - begin; }
};

// Units a second, both above 0.
struct TimeScales {
  i32 movie, media;
};

constexpr i64 kNoMediaTime = -1;

// A span of a track that shows its media from a time on, or is a gap.
struct TrackEdit {
  TimeSpan span;  // in movie time
  i64 mediaTime;  // kNoMediaTime in a gap
  Fixed rate;     // 0 holds the media still

  bool IsGap() const { return mediaTime == kNoMediaTime; }
  // Of a movie time from its beginning on; truncated.
  i64 MediaTimeAt(i64 time, TimeScales scales) const;
  // The first movie time that maps to a media time or behind it, held to the span. It is rounded
  // up: else whoever walks a track by these times would meet samples twice and skip others.
  i64 MovieTimeOf(i64 time, TimeScales scales) const;
};

// The edits of a track: none is empty, each begins where the one before ends, and no gap follows
// another. What fails changes nothing: kBadTime for negative times, and for a track that would be
// longer than clients can count.
class EditList {
 public:
  static constexpr i64 kLongest = INT32_MAX;

  std::span<const TrackEdit> Edits() const { return edits_; }
  i64 End() const { return edits_.empty() ? 0 : edits_.back().span.end; }
  // Null before 0 and from the end on.
  const TrackEdit* EditAt(i64 time) const;
  bool HoldsMedia(TimeSpan span) const;

  // What lies behind the time moves back; a time behind the end leaves a gap.
  Status Insert(i64 time, i64 duration, i64 mediaTime, Fixed rate, TimeScales scales);
  // What lies behind the span moves forward. The span may reach beyond the end.
  Status Delete(TimeSpan span, TimeScales scales);
  Status Stretch(TimeSpan span, i64 newLength, TimeScales scales);
  // Converts where edits begin and end, not their lengths, so that tracks stay together. The
  // caller sees to it that the end stays within kLongest.
  void Rescale(i32 oldScale, i32 newScale);

 private:
  void Append(i64 duration, i64 mediaTime, Fixed rate);
  void AppendPart(const EditList& from, TimeSpan span, TimeScales scales);

  std::vector<TrackEdit> edits_;
};
