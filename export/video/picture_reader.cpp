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

// Clients round their times, and asked at the very moment might draw the picture before. So they
// are asked up to a millisecond late, unless all frames begin at whole units. A length that is told
// in the client's own units was rounded to them, and does not count.
i64 PictureReader::BeginOf(i64 frame, FrameLength length) const {
  const i32 scale = source_.timeScale;
  if (source_.number != 0 || scale < kFineScale) return FrameBegin(frame, length, scale);
  const i64 next = RescaledUp(frame * length.duration, static_cast<i32>(length.timeScale), scale);
  const bool areWhole =
      length.timeScale != scale && length.duration * scale % length.timeScale == 0;
  return frame == 0 || areWhole
             ? next
             : std::min(next + Millisecond(scale) - 1, FrameMiddle(frame, length, scale));
}

i64 PictureReader::TimeOf(i64 frame, FrameLength length) const {
  const i64 time = std::max(PictureTime(frame, length, source_.timeScale, End()),
                            BeginOf(frame, length)),
            delay = MovieDelay(source_.timeScale);
  if (source_.number == 0 || order_.HasDifferences()) return time;
  // Where the last picture ended when its frame had just begun, the one behind it has had no frame
  // yet, and this is its own.
  const i64 frameDuration = MultiplyDivide(length.duration, source_.timeScale, length.timeScale);
  return time - end_ >= frameDuration - 2 * delay ? time : time + delay;
}

i64 PictureReader::EarliestEnd() const {
  if (EndIsEstimated()) return clientTimes_.EarliestEnd();
  return clientTimes_.TellsBegins() ? std::min(end_, clientTimes_.End()) : end_;
}

Status PictureReader::Fetch(i64 time, DataSource::Form form) {
  descriptionIsNew_ = false;
  isSame_ = true;
  if (const Status status = Ask(time, form)) return status;
  if (!clientTimes_.HadEnded()) return kSuccess;

  // Ends are rounded, so the next picture may begin any moment, and is shown from now on. One that
  // comes yet again goes on.
  const auto moment = static_cast<u32>(Millisecond(source_.timeScale));
  if (moment == 0 || order_.HasDifferences()) {
    sample_.sampleDuration = std::max(moment, 1u);
    return kSuccess;
  }
  if (const Status status = Ask(time + moment, form)) return status;
  if (sample_.sampleDuration > 0)
    sample_.sampleDuration = Saturate<u32>(i64{sample_.sampleDuration} + moment);
  return kSuccess;
}

Status PictureReader::FetchFrame(i64 frame, FrameLength length, DataSource::Form form) {
  descriptionIsNew_ = false;
  isSame_ = true;
  const i64 begin = BeginOf(frame, length), time = TimeOf(frame, length), lastEnd = End();
  const Status status =
      source_.number == 0 ? AskClient(begin, time, form) : AskMovie(begin, time, form);
  // Behind the film its last picture stays for a frame that began before its end, and for its first
  // one. The frame's begin is the one by which images are counted beforehand.
  const bool goesOn =
      LastsInto(source_, FrameBegin(frame, length, source_.timeScale), lastEnd) || lastEnd <= begin;
  if (status != kEndOfData || time == begin || !goesOn) return status;

  // Whatever a client tells when it is asked again, its film has ended there.
  const ClientTimes known = clientTimes_;
  const Status last = Ask(begin, form);
  clientTimes_ = known;
  return last;
}

Status PictureReader::AskClient(i64 begin, i64 time, DataSource::Form form) {
  const Status status = Ask(time, form);
  const i64 duration = sample_.sampleDuration;
  const bool isShort = duration > 0 && duration <= 2 * Millisecond(source_.timeScale);
  if (status != kSuccess || time == begin || !isShort || order_.HasDifferences()) return status;

  // The rest of a cut would take the place of the picture behind it, if there is one.
  const Status next = Ask(time + duration, form);
  return next == kEndOfData || order_.HasDifferences() ? Ask(time, form) : next;
}

Status PictureReader::AskMovie(i64 begin, i64 time, DataSource::Form form) {
  const bool isFirst = !seed_;
  const Status status = Ask(time, form);
  if (time == begin || status != kSuccess || !isFirst || !order_.HasDifferences()) return status;
  order_.BeginAgain();
  return Ask(begin, form);
}

Status PictureReader::Ask(i64 time, DataSource::Form form) {
  if (const Status status = order_.Fetch(time, sample_, form)) return status;
  if (source_.number == 0) {
    // What was asked for before its time has only the rest behind that time as its duration.
    const i64 asked = EndIsEstimated() ? Begin() : time;
    clientTimes_.Hear(
        {asked, sample_.actualTime, sample_.sampleDuration + (time - asked), order_.IsSame()});
  }
  if (!IsOnTheWay()) end_ = order_.End();
  const bool isNew = std::exchange(seed_, sample_.descriptionSeed) != sample_.descriptionSeed;
  // What was asked for the same frame before counts too.
  descriptionIsNew_ |= isNew;
  isSame_ &= order_.IsSame();
  const bool isWhole = HandleBytes(Description()).size() >= sizeof(ImageFormatDesc),
             mayLack = form == DataSource::kTimesOnly && !Description();
  return isNew && !isWhole && !mayLack ? kBadSampleDescription : kSuccess;
}

}  // namespace exporting
