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

// What a client answers that has said that it has no more: it may refuse to be asked again.
Status AfterEnd(Status status) {
  return status == kSuccess || status == kOutOfMemory ? status : kEndOfData;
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
  return end - frameBegin > (source.IsClientsOwn() ? Millisecond(scale) : MovieDelay(scale));
}

// Clients round their times, and asked at the very moment might draw the picture before. So they
// are asked up to a millisecond late, unless all frames begin at whole units. A length that is told
// in the client's own units was rounded to them, and does not count.
i64 PictureReader::BeginOf(i64 frame, FrameLength length) const {
  const i32 scale = source_.timeScale;
  if (!source_.IsClientsOwn() || scale < kFineScale) return FrameBegin(frame, length, scale);
  const i64 next = RescaledUp(frame * length.duration, static_cast<i32>(length.timeScale), scale);
  const bool areWhole =
      length.timeScale != scale && length.duration * scale % length.timeScale == 0;
  return frame == 0 || areWhole
             ? next
             : std::min(next + Millisecond(scale) - 1, FrameMiddle(frame, length, scale));
}

i64 PictureReader::TimeOf(i64 frame, FrameLength length) const {
  const i32 scale = source_.timeScale;
  const i64 begin = BeginOf(frame, length),
            time = std::max(PictureTime(frame, length, scale, End()), begin);
  if (order_.HasDifferences()) return time;
  if (source_.IsClientsOwn()) return End() <= time ? std::max(time, End() + Lateness(begin)) : time;
  // Where the last picture ended when its frame had just begun, the one behind it has had no frame
  // yet, and this is its own.
  const i64 frameDuration = MultiplyDivide(length.duration, scale, length.timeScale),
            delay = MovieDelay(scale);
  return time - end_ >= frameDuration - 2 * delay ? time : time + delay;
}

// Difference frames need each one before them, so only such as last under 10 ms may be passed over.
i64 PictureReader::Leeway() const {
  if (hasOnlyBegins_ == true) return 0;
  const i64 leeway = clientTimes_.Leeway();
  return order_.HasOnlyKeyFrames() ? leeway : std::min<i64>(leeway, source_.timeScale / 100);
}

// How long after the end of its last picture a client is asked for the next one. At the very end it
// might still show the last one, and nothing tells that from a next one that is equal.
i64 PictureReader::Lateness(i64 frameBegin) const {
  if (clientTimes_.IsLong() && !clientTimes_.TellsBegins()) return Leeway();
  return End() > frameBegin && order_.HasOnlyKeyFrames() ? Millisecond(source_.timeScale) : 0;
}

i64 PictureReader::EarliestEnd() const {
  if (EndIsEstimated()) return clientTimes_.EarliestEnd();
  return clientTimes_.TellsBegins() ? std::min(end_, clientTimes_.End()) : end_;
}

Status PictureReader::Fetch(i64 time, DataSource::Form form) {
  descriptionIsNew_ = false;
  isSame_ = true;
  i64 asked = clientTimes_.TellsOtherTimes() ? time : time + Leeway();
  if (asked > time && end_ >= time) order_.LastUntil(asked);
  if (const Status status = AskLate(time, asked, form)) return status;
  // Where a picture tells that it began later, one may have been passed over.
  if (asked > time && sample_.actualTime > time + 1 && sample_.actualTime != asked)
    if (const Status status = Ask(asked = time, form)) return status;

  // Ends are rounded, so the next picture may begin any moment, and is shown from now on. One that
  // comes yet again goes on.
  const i64 moment = Millisecond(source_.timeScale);
  const bool hadEnded = clientTimes_.HadEnded();
  if (hadEnded && (moment == 0 || order_.HasDifferences())) {
    sample_.sampleDuration = static_cast<u32>(std::max<i64>(moment, 1));
    return kSuccess;
  }
  for (i32 tries = 0; clientTimes_.HadEnded() && tries < 2; ++tries)
    if (const Status status = Ask(asked += moment, form)) return status;
  if (hadEnded || (EndIsEstimated() && clientTimes_.KnowsBegin())) LastUntilEnd(time);
  return kSuccess;
}

// So durations that were cut off do not add up. An end that comes too soon was that of the picture
// before, or its begin was a number.
void PictureReader::LastUntilEnd(i64 begin) {
  const i64 told = sample_.sampleDuration, left = End() - begin;
  if (told > 0 && left > (order_.IsSame() ? 0 : told / 2))
    sample_.sampleDuration = Saturate<u32>(left);
}

Status PictureReader::FetchFrame(i64 frame, FrameLength length, DataSource::Form form) {
  if (frame > lastFrame_) return kEndOfData;
  descriptionIsNew_ = false;
  isSame_ = true;
  const i64 begin = BeginOf(frame, length), time = TimeOf(frame, length), lastEnd = End(),
            exact = PictureTime(frame, length, source_.timeScale, lastEnd);
  const Status status =
      source_.IsClientsOwn() ? AskClient(begin, exact, time, form) : AskMovie(begin, time, form);
  // Behind the film its last picture stays for a frame that began before its end, and a movie's
  // also for its first one. The frame's begin is the one by which images are counted beforehand.
  const bool goesOn = LastsInto(source_, FrameBegin(frame, length, source_.timeScale), lastEnd) ||
                      (!source_.IsClientsOwn() && lastEnd <= begin);
  if (status != kEndOfData || time == begin || !goesOn) return status;

  // Whatever a client tells when it is asked again, its film has ended there.
  lastFrame_ = frame;
  const ClientTimes known = clientTimes_;
  const Status last = Ask(begin, form);
  clientTimes_ = known;
  return source_.IsClientsOwn() ? AfterEnd(last) : last;
}

Status PictureReader::AskLate(i64 exact, i64 late, DataSource::Form form) {
  const i64 time = hasOnlyBegins_ == true ? exact : std::max(exact, std::min<i64>(late, INT32_MAX));
  const Status status = Ask(time, form);
  if (time == exact) return status;
  if (status == kSuccess && Begin() > exact) hasOnlyBegins_ = false;
  if (status == kSuccess || status == kOutOfMemory || hasOnlyBegins_.has_value()) return status;

  // Who tells how long its film lasts is not asked again behind the end. Others may refuse that.
  const std::optional<i64> length =
      source_.property ? DurationOf(source_, source_.timeScale) : std::nullopt;
  if (length && *length <= time) return status;
  const ClientTimes known = clientTimes_;
  const Status atBegin = AskAtBegin(exact, time, form);
  hasOnlyBegins_ = atBegin == kSuccess;
  if (atBegin == kSuccess || atBegin == kOutOfMemory) return atBegin;
  clientTimes_ = known;
  if (atBegin == kEndOfData) return status;

  // It has failed if its film lasts longer, or if it still answers that it has none at that time.
  // Others refuse to be asked behind their end.
  if (length) return atBegin;
  ExportDataRequest other;
  const Status again = source_.Fetch(time, other, form);
  if (again == kOutOfMemory) return again;
  return again == kEndOfData ? atBegin : status;
}

// Some clients have a picture only for the very time at which it begins, so none was there late.
// Others had no more, and may start over when they are asked again: then there is one for any time.
Status PictureReader::AskAtBegin(i64 begin, i64 late, DataSource::Form form) {
  ExportDataRequest other;
  if (const Status status = source_.Fetch(begin, other, form)) return status;
  const Status again = source_.Fetch(late, other, form);
  if (again == kOutOfMemory) return again;
  if (again == kSuccess) return kEndOfData;

  order_.LastUntil(begin);
  const Status status = Ask(begin, form);
  if (status != kSuccess || !order_.IsSame()) return status;
  // It is the next one, and equal, if the film goes on behind it, be it with a failure that is told
  // when its time comes. Otherwise the last one had ended.
  const i64 end = begin + std::max<i64>(sample_.sampleDuration, 1);
  const Status next = source_.Fetch(end, other, form);
  return next == kEndOfData || next == kOutOfMemory ? next : kSuccess;
}

Status PictureReader::AskClient(i64 begin, i64 exact, i64 time, DataSource::Form form) {
  const Status status = AskLate(exact, time, form);
  const i64 duration = sample_.sampleDuration;
  const bool isShort = duration > 0 && duration <= 2 * Millisecond(source_.timeScale);
  if (status != kSuccess || time == begin || !isShort || order_.HasDifferences()) return status;

  // The rest of a cut would take the place of the picture behind it, if there is one.
  const i64 asked = order_.Begin();
  const Status next = Ask(asked + duration, form);
  return next == kEndOfData || order_.HasDifferences() ? Ask(asked, form) : next;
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
  if (source_.IsClientsOwn()) {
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
