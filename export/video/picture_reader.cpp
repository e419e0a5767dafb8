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

// A client that works out its picture from the time would draw the one before, if it were asked a
// moment too early.
i64 PictureReader::BeginOf(i64 frame, FrameLength length) const {
  const i32 scale = source_.timeScale;
  if (source_.number != 0 || scale < kFineScale) return FrameBegin(frame, length, scale);
  const i64 next = RescaledUp(frame * length.duration, static_cast<i32>(length.timeScale), scale);
  return std::min(next, FrameMiddle(frame, length, scale));
}

i64 PictureReader::TimeOf(i64 frame, FrameLength length) const {
  const i64 time = std::max(PictureTime(frame, length, source_.timeScale, end_),
                            BeginOf(frame, length)),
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
  const i64 lastBegin = sample_.actualTime;
  if (const Status status = Ask(time, form)) return status;
  // Of times alone the bytes do not tell.
  const auto isLast = [&] {
    return (lastBegin > 0 && sample_.actualTime == lastBegin) ||
           (IsSame() && (!Data().empty() || sample_.sampleDuration == 0));
  };
  const bool wasOverdue = std::exchange(isOverdue_, time >= nextTime_ && hadEnded_ && isLast());
  if (isOverdue_ && !wasOverdue) {
    // Ends are rounded, so the next picture may begin any moment, and is shown from now on. One
    // that comes yet again goes on.
    const auto moment = static_cast<u32>(Millisecond(source_.timeScale));
    if (moment == 0 || order_.HasDifferences()) {
      sample_.sampleDuration = std::max(moment, 1u);
    } else {
      if (const Status status = Ask(time + moment, form)) return status;
      isOverdue_ = isLast();
      if (sample_.sampleDuration > 0)
        sample_.sampleDuration = Saturate<u32>(i64{sample_.sampleDuration} + moment);
    }
  }
  nextTime_ = time + sample_.sampleDuration;
  return kSuccess;
}

Status PictureReader::FetchFrame(i64 frame, FrameLength length, DataSource::Form form) {
  descriptionIsNew_ = false;
  isSame_ = true;
  const i64 begin = BeginOf(frame, length), time = TimeOf(frame, length), lastEnd = end_;
  const Status status =
      source_.number == 0 ? AskClient(begin, time, form) : AskMovie(begin, time, form);
  // Behind the last picture, which stays for a frame that began before its end, or has its first.
  // The frame's begin is the one by which images are counted beforehand.
  const bool goesOn =
      LastsInto(source_, FrameBegin(frame, length, source_.timeScale), lastEnd) || lastEnd <= begin;
  return status == kEndOfData && time != begin && goesOn ? Ask(begin, form) : status;
}

// A client's picture may end before its end was thought to come, so that what stands when a frame
// begins is passed over only if it was shown before.
Status PictureReader::AskClient(i64 begin, i64 time, DataSource::Form form) {
  const i32 inVainBefore = std::exchange(inVain_, 0);
  const bool mayHaveEnded = begin >= earliestEnd_;
  const bool asksTwice =
      mayHaveEnded && time != begin && form != DataSource::kTimesOnly && !order_.HasDifferences();
  if (asksTwice) {
    const i64 lastEnd = end_;
    if (const Status status = Ask(begin, form)) return status;
    // What ends where the last one does is the same, drawn anew.
    const bool isDrawnAnew = end_ == lastEnd && Millisecond(source_.timeScale) > 0;
    if (!IsSame() && !isDrawnAnew) return kSuccess;
  }
  const Status status = Ask(time, form);
  // What stays after two requests lasts as long as told: a client may hand over its next picture at
  // each.
  if (mayHaveEnded && IsSame()) inVain_ = inVainBefore + (asksTwice ? 2 : 1);
  isStill_ = IsSame() && !hadEnded_ && !order_.HasDifferences() && (isStill_ || inVain_ > 1);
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
  const ExportDataRequest last = sample_;
  const i64 lastTime = Begin();
  if (const Status status = order_.Fetch(time, sample_, form)) return status;
  hadEnded_ = source_.number == 0 && HadEnded(last, lastTime);
  // It began when the one before it ended, or later.
  if (!order_.IsSame() || Begin() >= end_)
    earliestEnd_ = hadEnded_
                       ? Begin()
                       : std::min(earliestEnd_, Begin()) + std::max<i64>(sample_.sampleDuration, 1);
  if (!IsOnTheWay()) end_ = order_.End();
  const bool isNew = std::exchange(seed_, sample_.descriptionSeed) != sample_.descriptionSeed;
  descriptionIsNew_ |= isNew;
  isSame_ &= order_.IsSame();
  const bool isWhole = HandleBytes(Description()).size() >= sizeof(ImageFormatDesc),
             mayLack = form == DataSource::kTimesOnly && !Description();
  return isNew && !isWhole && !mayLack ? kBadSampleDescription : kSuccess;
}

bool PictureReader::HadEnded(const ExportDataRequest& last, i64 lastTime) {
  const i64 begin = sample_.actualTime, duration = sample_.sampleDuration;
  // Had it begun earlier, it would have been there already. Some clients tell a number, or a time
  // within a clip.
  if (begin != last.actualTime) beginIsTold_ = begin > 0 && begin >= lastTime && begin <= Begin();
  return duration > 0 ? beginIsTold_ && begin + duration <= Begin() : last.sampleDuration > 0;
}

}  // namespace exporting
