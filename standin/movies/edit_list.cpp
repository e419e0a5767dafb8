/*
 * Keeps a track's edits end to end in one list, and mostly changes them by building a second list
 * from parts of the first and moving it into place. AppendPart cuts the parts out, and Append puts
 * each piece at the current end, drops empty pieces and joins gaps, so that the rules of the list
 * hold after a change.
 */
#include "standin/movies/edit_list.h"

#include <algorithm>

#include "standin/movies/sample_list.h"
#include "standin/system/fixed_point.h"
#include "support/numbers.h"

namespace {

bool IsInOrder(TimeSpan span) { return 0 <= span.begin && span.begin <= span.end; }

}  // namespace

i64 TrackEdit::MediaTimeAt(i64 time, TimeScales scales) const {
  if (IsGap()) return kNoMediaTime;
  // At scales of 600 and 6400 and normal rate, 300 units into the edit give 300 * 6400 / 600 =
  // 3200.
  const i64 played =
      MultiplyDivide(time - span.begin, i64{scales.media} * rate, i64{scales.movie} * kFixedOne);
  // Capping what was played before it is added keeps the sum within SampleList::kLongest.
  return mediaTime + std::min(played, SampleList::kLongest - mediaTime);
}

i64 TrackEdit::MovieTimeOf(i64 time, TimeScales scales) const {
  if (time <= mediaTime) return span.begin;
  // Media that are held still never reach a later time, and the rate would be a divisor of 0
  // below.
  if (rate == 0) return span.end;
  const i64 waited =
      MultiplyDivide(time - mediaTime, i64{scales.movie} * kFixedOne, i64{scales.media} * rate);
  if (waited >= span.Length()) return span.end;
  // With scales of 600 and 1000, media time 1 waits 600 / 1000, truncated to 0. That still maps to
  // media time 0, so 1 is added.
  const i64 truncated = span.begin + waited;
  return truncated + (MediaTimeAt(truncated, scales) < time);
}

const TrackEdit* EditList::EditAt(i64 time) const {
  if (time < 0 || time >= End()) return nullptr;
  return &*std::ranges::partition_point(
      edits_, [time](const TrackEdit& edit) { return edit.span.end <= time; });
}

bool EditList::HoldsMedia(TimeSpan span) const {
  return std::ranges::any_of(edits_, [span](const TrackEdit& edit) {
    return !edit.IsGap() &&
           std::max(edit.span.begin, span.begin) < std::min(edit.span.end, span.end);
  });
}

Status EditList::Insert(i64 time, i64 duration, i64 mediaTime, Fixed rate, TimeScales scales) {
  // The room is counted from the later of time and end, since a gap before the new edit takes room
  // too. Subtracting from kLongest keeps a huge duration from overflowing.
  if (time < 0 || duration < 0 || duration > kLongest - std::max(time, End())) return kBadTime;
  if (duration == 0) return kSuccess;
  if (time >= End()) {
    Append(time - End(), kNoMediaTime, kFixedOne);
    Append(duration, mediaTime, rate);
    return kSuccess;
  }
  EditList result;
  result.AppendPart(*this, {0, time}, scales);
  result.Append(duration, mediaTime, rate);
  result.AppendPart(*this, {time, End()}, scales);
  *this = std::move(result);
  return kSuccess;
}

Status EditList::Delete(TimeSpan span, TimeScales scales) {
  if (!IsInOrder(span)) return kBadTime;
  if (span.Length() == 0) return kSuccess;
  EditList result;
  result.AppendPart(*this, {0, span.begin}, scales);
  result.AppendPart(*this, {span.end, End()}, scales);
  *this = std::move(result);
  return kSuccess;
}

Status EditList::Stretch(TimeSpan span, i64 newLength, TimeScales scales) {
  if (!IsInOrder(span) || span.Length() == 0 || span.end > End() || newLength <= 0 ||
      newLength - span.Length() > kLongest - End())
    return kBadTime;
  EditList part, result;
  part.AppendPart(*this, span, scales);
  result.AppendPart(*this, {0, span.begin}, scales);
  for (const TrackEdit& edit : part.edits_) {
    // Ends are converted and not lengths, so that rounding cannot add up: two edits of 1 stretched
    // to 3 get 1 * 3 / 2 = 1 and 3 - 1 = 2.
    const i64 length = span.begin + edit.span.end * newLength / span.Length() - result.End();
    if (length > 0)
      result.Append(length, edit.mediaTime,
                    Saturate<Fixed>(edit.rate * edit.span.Length() / length));
  }
  result.AppendPart(*this, {span.end, End()}, scales);
  *this = std::move(result);
  return kSuccess;
}

void EditList::Rescale(i32 oldScale, i32 newScale) {
  EditList result;
  for (const TrackEdit& edit : edits_)
    result.Append(edit.span.end * newScale / oldScale - result.End(), edit.mediaTime, edit.rate);
  *this = std::move(result);
}

void EditList::Append(i64 duration, i64 mediaTime, Fixed rate) {
  if (duration <= 0) return;
  const bool isGap = mediaTime == kNoMediaTime;
  if (isGap && !edits_.empty() && edits_.back().IsGap())
    edits_.back().span.end += duration;
  else
    edits_.push_back({{End(), End() + duration}, mediaTime, isGap ? kFixedOne : rate});
}

// The other list must not be this one, as Append may move the edits that are being walked.
void EditList::AppendPart(const EditList& from, TimeSpan span, TimeScales scales) {
  for (const TrackEdit& edit : from.edits_) {
    const i64 begin = std::max(edit.span.begin, span.begin),
              end = std::min(edit.span.end, span.end);
    if (begin < end) Append(end - begin, edit.MediaTimeAt(begin, scales), edit.rate);
  }
}
