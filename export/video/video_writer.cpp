#include "export/video/video_writer.h"

#include <algorithm>

#include "host/image_records.h"
#include "support/numbers.h"

namespace exporting {

i32 VideoWriter::KilobitsPerSecond() const {
  return static_cast<i32>(i64{static_cast<i32>(video_.rate.dataRate)} * 8 / 1000);
}

Status VideoWriter::AdvanceTo(i64 time) {
  stepEnd_ = time;
  return HasReached(time) ? kSuccess : TakeNextFrame();
}

Status VideoWriter::TakeNextFrame() {
  const Status fetched = FetchNext();
  if (fetched == kEndOfData) {
    if (const Status status = EndOfFrames()) return AsFailure(status);
    if (const Status status = FillRange()) return AsFailure(status);
    if (const Status status = output_.EndStream()) return status;
  }
  if (fetched != kSuccess) return fetched;

  const ExportDataRequest& frame = reader_.Sample();
  if (reader_.DescriptionIsNew())
    if (const Status status = BeginSource(frame)) return AsFailure(status);
  if (reader_.IsOnTheWay()) return AsFailure(TakeOnTheWay(frame, time_ - reader_.Begin()));
  const i32 duration = FrameDuration(video_, source_.timeScale, frame.sampleDuration);
  if (const Status status = Take(frame, duration)) return AsFailure(status);
  time_ += duration;
  return kSuccess;
}

// Frames of a chosen rate may end a moment before a movie's range, and white would be seen while
// its sound goes on. The last picture is told to last until the end that was asked for, which may
// lie a moment behind the source's own; or for much longer, where the range ends within it.
Status VideoWriter::FillRange() {
  i64 end = video_.duration;
  if (source_.IsClientsOwn() || end <= 0) return kSuccess;
  ExportDataRequest last{};
  const Status status = source_.Fetch(end - 1, last, DataSource::kTimesOnly);
  if (status == kOutOfMemory) return status;
  const i64 told = end - 1 + last.sampleDuration;
  if (status == kSuccess && told - end <= MovieDelay(source_.timeScale)) end = told;
  output_.LengthenLast(std::max<i64>(end - time_, 0));
  return kSuccess;
}

// At a chosen rate all frames last as long; otherwise each lasts as its sample.
Status VideoWriter::FetchNext() {
  if (video_.temporal.frameRate <= 0) return reader_.Fetch(time_, RequestForm());
  const i32 duration = FrameDuration(video_, source_.timeScale, 0);
  return reader_.FetchFrame(time_ / duration, {duration, source_.timeScale}, RequestForm());
}

void VideoWriter::Rewind() {
  time_ = 0;
  reader_ = PictureReader(source_);
}

void VideoWriter::TakeMissingSize(ImageDescHandle description) {
  if (video_.frame.width == 0) video_.frame.width = DescriptionOf(description).width << 16;
  if (video_.frame.height == 0) video_.frame.height = DescriptionOf(description).height << 16;
}

i32 VideoWriter::FilterDuration() const {
  return video_.duration != 0 ? video_.duration : Saturate<i32>(stepEnd_);
}

}  // namespace exporting
