#include "export/video/picture_reader.h"

#include <algorithm>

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
  constexpr i32 kFineScale = 600;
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

bool LastsInto(i64 frameBegin, i64 end, i32 timeScale) {
  return end - frameBegin > Millisecond(timeScale);
}

Status PictureReader::Fetch(i64 time, DataSource::Form form) {
  if (const Status status = order_.Fetch(time, sample_, form)) return status;
  if (!IsOnTheWay()) end_ = order_.End();
  descriptionIsNew_ = std::exchange(seed_, sample_.descriptionSeed) != sample_.descriptionSeed;
  const bool isWhole = HandleBytes(Description()).size() >= sizeof(ImageFormatDesc),
             mayLack = form == DataSource::kTimesOnly && !Description();
  return descriptionIsNew_ && !isWhole && !mayLack ? kBadSampleDescription : kSuccess;
}

Status PictureReader::FetchFrame(i64 frame, FrameLength length, DataSource::Form form) {
  const i64 begin = FrameBegin(frame, length, source_.timeScale), time = TimeOf(frame, length);
  const Status status = Fetch(time, form);
  if (time == begin) return status;
  // Behind the last picture, which stays for a frame that began before its end.
  if (status == kEndOfData)
    return LastsInto(begin, time, source_.timeScale) ? Fetch(begin, form) : status;
  if (status != kSuccess || order_.HasDifferences() ||
      end_ - time > 2 * Millisecond(source_.timeScale))
    return status;

  // The rest of a cut would take the place of the picture behind it, if there is one.
  const bool isNew = descriptionIsNew_;
  Status next = Fetch(end_, form);
  if (next == kEndOfData || order_.HasDifferences()) next = Fetch(time, form);
  descriptionIsNew_ |= isNew;
  return next;
}

}  // namespace exporting
