#include "export/video/sample_order.h"

#include <algorithm>

#include "export/times.h"
#include "export/video/picture_formats.h"
#include "host/handle_bytes.h"
#include "host/image_records.h"

namespace exporting {
namespace {

// Shorter gaps come from rounding, and shorter durations from sources that tell none.
constexpr i64 kShortestPerSecond = 600;

// 0 where it does not say.
FourCC CodecOf(const ExportDataRequest& sample) {
  return HandleBytes(sample.description).size() >= sizeof(ImageFormatDesc)
             ? DescriptionOf(sample.description).codecType
             : 0;
}

}  // namespace

Status SampleOrder::Fetch(i64 time, ExportDataRequest& sample, DataSource::Form form) {
  i64 asked = 0;
  do
    if (const Status status = AskInOrder(time, sample, form, asked)) return status;
  while (LastsLonger(sample, asked));

  begin_ = asked;
  use_ = kShown;
  isSame_ = IsLast(sample);
  if (!isSame_) Remember(sample);
  if (!last_.empty()) sample.data = last_.data();
  if (isSame_ && kind_ != kKeyFrames && time < end_) {
    if (IsDifference(sample)) use_ = kRepeated;
    return kSuccess;
  }
  end_ = toldEnd_ = EndOf(sample, asked);
  durationWasTold_ = sample.sampleDuration > 0;
  if (asked < time) {
    if (end_ <= time) use_ = kOnTheWay;
    if (sample.sampleDuration > 0)  // what is left
      sample.sampleDuration = static_cast<u32>(std::max<i64>(end_ - time, 1));
  }
  return kSuccess;
}

// For the time itself, or for what follows the last sample.
Status SampleOrder::AskInOrder(i64 time, ExportDataRequest& sample, DataSource::Form form,
                               i64& asked) {
  const i64 next = end_;
  // A client is asked for a frame up to a millisecond late, which is no gap yet.
  const i64 late = source_.IsClientsOwn() ? Millisecond(source_.timeScale) : 0;
  const bool isBehind = form != DataSource::kTimesOnly && tellsDurations_ && time > next,
             hasGap = isBehind && (time - next - late) * kShortestPerSecond >= source_.timeScale;
  asked = (kind_ == kDifferences ? isBehind : hasGap && kind_ == kUnknown) ? next : time;
  Status status = Ask(asked, sample, form);
  // The first gap tells which kind of source it is.
  if (status == kSuccess && asked != time && kind_ != kDifferences) {
    kind_ = kKeyFrames;
    // A client may hand over its next picture at each request, so one that lasts long enough stays.
    const bool stays = source_.IsClientsOwn() && !IsLast(sample) && EndOf(sample, asked) > time;
    if (!stays) status = Ask(asked = time, sample, form);
  }
  if (status == kSuccess && kind_ == kDifferences && hasGap && asked != next)
    status = AsFailure(Ask(asked = next, sample, form));
  return status;
}

// Some sources tell when a sample began, but only how much of it is left. Its end was then thought
// to come too early: it is still the last one. What began at that end is the next, though equal.
bool SampleOrder::LastsLonger(const ExportDataRequest& sample, i64 asked) {
  const bool isSame = kind_ == kDifferences && asked == end_ && sample.actualTime > 0 &&
                      sample.actualTime < std::min(asked, toldEnd_) && IsLast(sample);
  if (isSame) end_ = toldEnd_ = asked + std::max<i64>(sample.sampleDuration, 1);
  return isSame;
}

Status SampleOrder::Ask(i64 time, ExportDataRequest& sample, DataSource::Form form) {
  if (const Status status = source_.Fetch(time, sample, form)) return status;
  tellsDurations_ |= !source_.IsClientsOwn() ||
                     i64{sample.sampleDuration} * kShortestPerSecond > source_.timeScale;
  if (IsDifference(sample)) kind_ = kDifferences;
  if (kind_ != kUnknown) return kSuccess;
  // A movie's pictures are compared, so that a still is decoded once.
  const FourCC codec = CodecOf(sample);
  if (source_.IsClientsOwn() ? NeverHasDifferences(codec) : codec == 'raw ') kind_ = kKeyFrames;
  return kSuccess;
}

// Sources tell when a sample begins, or repeat the request, or leave a 0, which then is true of the
// first sample alone. How long it lasts is counted from there. Without a duration it may be over at
// the next unit; who tells none again is not asked at each unit.
i64 SampleOrder::EndOf(const ExportDataRequest& sample, i64 asked) const {
  const i64 untold = durationWasTold_ ? 1 : std::max<i64>(Millisecond(source_.timeScale), 1),
            begin = sample.actualTime,
            duration = sample.sampleDuration > 0 ? sample.sampleDuration : untold;
  const bool isTold = begin <= asked && asked < begin + duration && (begin > 0 || asked < end_);
  return (isTold ? begin : asked) + duration;
}

void SampleOrder::Remember(const ExportDataRequest& sample) {
  lastSeed_ = sample.descriptionSeed;
  const std::span<const u8> data = DataOf(sample);
  last_.assign(data.begin(), KeepsLast() ? data.end() : data.begin());
}

bool SampleOrder::IsLast(const ExportDataRequest& sample) const {
  return KeepsLast() && lastSeed_ == sample.descriptionSeed &&
         std::ranges::equal(last_, DataOf(sample));
}

}  // namespace exporting
