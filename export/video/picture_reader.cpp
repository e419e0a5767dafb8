#include "export/video/picture_reader.h"

#include <algorithm>

#include "export/times.h"
#include "host/handle_bytes.h"
#include "host/image_records.h"

namespace exporting {
namespace {

// When the middle of a frame has passed.
i64 FrameMiddle(i64 frame, FrameLength length, i32 timeScale) {
  return MultiplyDivide((2 * frame + 1) * length.duration, timeScale, 2 * length.timeScale);
}

// By how much times are off that were rounded. Coarse scales have none to spare.
i64 Millisecond(i32 timeScale) {
  return timeScale < kFineScale ? 0 : std::max(timeScale / 1000, 1);
}

}  // namespace

i64 FrameBegin(i64 frame, FrameLength length, i32 timeScale) {
  const i64 nearest =
      (MultiplyDivide(2 * frame * length.duration, timeScale, length.timeScale) + 1) / 2;
  // Where several frames begin in one unit, the nearest may lie behind them all.
  return std::min(nearest, FrameMiddle(frame, length, timeScale));
}

i64 PictureTime(i64 frame, FrameLength length, i32 timeScale, i64 lastPictureEnd) {
  const i64 begin = FrameBegin(frame, length, timeScale);
  return lastPictureEnd <= FrameMiddle(frame, length, timeScale) ? std::max(begin, lastPictureEnd)
                                                                 : begin;
}

i64 MovieDelay(i32 timeScale) { return timeScale < kFineScale ? 0 : (i64{timeScale} + 499) / 500; }

bool LastsInto(const DataSource& source, i64 frameBegin, i64 end) {
  const i32 scale = source.timeScale;
  return end - frameBegin > (source.number == 0 ? Millisecond(scale) : MovieDelay(scale));
}

i64 PictureReader::TimeOf(i64 frame, FrameLength length) const {
  const i64 time = PictureTime(frame, length, source_.timeScale, end_),
            delay = MovieDelay(source_.timeScale);
  if (source_.number == 0 || order_.HasDifferences()) return time;
  // Where the last picture ended when its frame had just begun, the one behind it has had no frame
  // yet, and this is its own.
  const i64 frameDuration = MultiplyDivide(length.duration, source_.timeScale, length.timeScale);
  return time - end_ >= frameDuration - 2 * delay ? time : time + delay;
}

Status PictureReader::Fetch(i64 time, DataSource::Form form) {
  descriptionIsNew_ = false;
  isSame_ = true;
  return Ask(time, form);
}

Status PictureReader::FetchFrame(i64 frame, FrameLength length, DataSource::Form form) {
  descriptionIsNew_ = false;
  isSame_ = true;
  const i64 begin = FrameBegin(frame, length, source_.timeScale), time = TimeOf(frame, length),
            lastEnd = end_;
  const Status status =
      source_.number == 0 ? AskClient(begin, time, form) : AskMovie(begin, time, form);
  // Behind the last picture, which stays for a frame that began before its end, or has its first.
  const bool goesOn = LastsInto(source_, begin, lastEnd) || lastEnd <= begin;
  return status == kEndOfData && time != begin && goesOn ? Ask(begin, form) : status;
}

// A client's picture may end before its end was thought to come, so that what stands when a frame
// begins is passed over only if it was shown before.
Status PictureReader::AskClient(i64 begin, i64 time, DataSource::Form form) {
  const bool asksTwice = time != begin && begin >= earliestEnd_ && form != DataSource::kTimesOnly &&
                         !order_.HasDifferences();
  if (asksTwice) {
    const i64 lastEnd = end_;
    if (const Status status = Ask(begin, form)) return status;
    // What ends where the last one does is the same, drawn anew.
    const bool isDrawnAnew = end_ == lastEnd && Millisecond(source_.timeScale) > 0;
    if (!IsSame() && !isDrawnAnew) return kSuccess;
  }
  const Status status = Ask(time, form);
  // While nothing changes, one request is enough: a client may hand over its next picture at each.
  isStill_ = IsSame() && !order_.HasDifferences() && (isStill_ || asksTwice);
  if (isStill_) earliestEnd_ = end_;
  if (time == begin || status != kSuccess || order_.HasDifferences() ||
      end_ - time > 2 * Millisecond(source_.timeScale))
    return status;

  // The rest of a cut would take the place of the picture behind it, if there is one.
  const Status next = Ask(end_, form);
  return next == kEndOfData || order_.HasDifferences() ? Ask(time, form) : next;
}

Status PictureReader::AskMovie(i64 begin, i64 time, DataSource::Form form) {
  const bool isFirst = !seed_;
  const Status status = Ask(time, form);
  if (time == begin || status != kSuccess || !isFirst || !order_.HasDifferences()) return status;
  order_.BeginAgain();
  return Ask(begin, form);
}

// What was asked for the same frame before counts too.
Status PictureReader::Ask(i64 time, DataSource::Form form) {
  if (const Status status = order_.Fetch(time, sample_, form)) return status;
  // It began when the one before it ended, or later.
  if (!order_.IsSame() || Begin() >= end_)
    earliestEnd_ = std::min(earliestEnd_, Begin()) + std::max<i64>(sample_.sampleDuration, 1);
  if (!IsOnTheWay()) end_ = order_.End();
  const bool isNew = std::exchange(seed_, sample_.descriptionSeed) != sample_.descriptionSeed;
  descriptionIsNew_ |= isNew;
  isSame_ &= order_.IsSame();
  const bool isWhole = HandleBytes(Description()).size() >= sizeof(ImageFormatDesc),
             mayLack = form == DataSource::kTimesOnly && !Description();
  return isNew && !isWhole && !mayLack ? kBadSampleDescription : kSuccess;
}

}  // namespace exporting
