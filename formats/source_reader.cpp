/*
 * Works out when a source shows the picture of an output frame, and fetches the sample there. The
 * end of a fetched sample then helps to place the next frame.
 */
#include "formats/source_reader.h"

#include "host/handle_bytes.h"
#include "host/image_records.h"

namespace formats {

exporting::Questions QuestionsTo(const DataSource& source) {
  return exporting::Questions(
      [source](FourCC code, void* value) { return source.Ask(code, value, source.trackId); });
}

i64 PictureTime(i64 frame, FrameLength length, i32 timeScale, i64 lastSampleEnd) {
  constexpr i32 kFineScale = 600;
  const auto& [duration, scale] = length;
  const i64 nearest = (MultiplyDivide(2 * frame * duration, timeScale, scale) + 1) / 2;
  // Where several frames begin in one unit, the nearest may lie behind them all.
  const i64 middle = MultiplyDivide((2 * frame + 1) * duration, timeScale, 2 * scale);
  const i64 time = std::min(nearest, middle);
  // At 600, frame 1 at 23.976 a second gives 25: a sample end of 26 replaces it, 27 does not.
  const i64 millisecond = timeScale < kFineScale ? 0 : std::max(timeScale / 1000, 1);
  return lastSampleEnd > time && lastSampleEnd <= time + millisecond ? lastSampleEnd : time;
}

Status SourceReader::Fetch(i64 time) {
  if (const Status status = source_.Fetch(time, sample_)) return status;
  // Before the first fetch seed_ is empty, which differs from any number, even 0.
  descriptionIsNew_ = std::exchange(seed_, sample_.descriptionSeed) != sample_.descriptionSeed;
  const bool isWhole = HandleBytes(Description()).size() >= sizeof(ImageFormatDesc);
  return descriptionIsNew_ && !isWhole ? kBadParameter : kSuccess;
}

}  // namespace formats
