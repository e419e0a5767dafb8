#pragma once

#include <optional>

#include "export/video/client_times.h"
#include "export/video/sample_order.h"
#include "support/numbers.h"

namespace exporting {

// How long each frame of an output lasts, in a scale of its own.
struct FrameLength {
  i64 duration, timeScale;

  // The rate is positive.
  static constexpr FrameLength AtRate(Fixed rate) { return {0x10000, rate}; }
};

// When a frame (from 0) begins at a positive rate, for headers and progress: rounded once, so that
// no error adds up.
inline i64 FrameTime(i64 frame, i32 timeScale, Fixed frameRate) {
  return MultiplyDivide(frame, i64{timeScale} << 16, frameRate);
}

// When a frame (from 0) begins for a source, in its scale: at the nearest unit, as most programs
// have it.
i64 FrameBegin(i64 frame, FrameLength length, i32 timeScale);

// The time at which a source shows the picture that belongs to a frame. The picture after the one
// that was shown last belongs to the frame in whose first half it begins; otherwise a frame has
// what stands when it begins.
i64 PictureTime(i64 frame, FrameLength length, i32 timeScale, i64 lastPictureEnd);

// How much later than a frame begins a movie's own source is asked: 2 ms, which is longer than a
// unit of most movies. They show each picture from the next whole unit on, so until then it may be
// the last moment of the one before.
i64 MovieDelay(i32 timeScale);

// Whether a film that ends at that time lasts into a frame. Ends are rounded, and a movie's may be
// told to come a moment late, so that does not count, but in coarse scales each unit does.
bool LastsInto(const DataSource& source, i64 frameBegin, i64 end);

// One pass over the pictures of a source; SoundRuns reads sound.
class PictureReader {
 public:
  explicit PictureReader(const DataSource& source)
      : source_(source), order_(source), clientTimes_(source.timeScale) {}

  const DataSource& Source() const { return source_; }

  // The sample at a time of the source's scale; kEndOfData behind the last one. One that is of
  // another kind is kBadParameter, and one that lacks a whole description kBadSampleDescription.
  // Its duration tells when to ask again.
  Status Fetch(i64 time, DataSource::Form form = DataSource::kPlain);
  // The sample of a frame (from 0) of the output.
  Status FetchFrame(i64 frame, FrameLength length, DataSource::Form form = DataSource::kPlain);
  // When the source is asked for it.
  i64 TimeOf(i64 frame, FrameLength length) const;

  // Of the sample that was fetched, and good until the next one is.
  const ExportDataRequest& Sample() const { return sample_; }
  std::span<const u8> Data() const { return DataOf(sample_); }
  Handle Description() const { return sample_.description; }
  // The first one is, whatever its seed.
  bool DescriptionIsNew() const { return descriptionIsNew_; }
  // It has to be decoded, but the same frame or time asked for again.
  bool IsOnTheWay() const { return order_.UseOfSample() == SampleOrder::kOnTheWay; }
  // It is what was decoded last, and must not be decoded again.
  bool IsRepeated() const { return order_.UseOfSample() == SampleOrder::kRepeated; }
  // It shows what the last one did, as far as a client's samples tell.
  bool IsSame() const { return IsRepeated() || (isSame_ && !IsDifference(sample_)); }
  // When the source was asked for it, which for one on the way is its own beginning.
  i64 Begin() const { return order_.Begin(); }
  // Where the one ends at the earliest that was shown last: a client may tell how long a picture
  // lasts, but not when it began.
  i64 EarliestEnd() const;

 private:
  i64 End() const { return EndIsEstimated() ? clientTimes_.End() : end_; }
  // That of difference frames follows from their order.
  bool EndIsEstimated() const { return source_.IsClientsOwn() && !order_.HasDifferences(); }
  i64 BeginOf(i64 frame, FrameLength length) const;
  i64 Leeway() const;
  i64 Lateness(i64 frameBegin) const;
  void LastUntilEnd(i64 begin);
  Status AskLate(i64 exact, i64 late, DataSource::Form form);
  Status AskAtBegin(i64 begin, i64 late, DataSource::Form form);
  Status AskClient(i64 begin, i64 exact, i64 time, DataSource::Form form);
  Status AskMovie(i64 begin, i64 time, DataSource::Form form);
  Status Ask(i64 time, DataSource::Form form);

  DataSource source_;
  SampleOrder order_;
  ClientTimes clientTimes_;
  ExportDataRequest sample_{};
  i64 end_ = 0;  // of the sample that was shown last, as `order_` has it
  std::optional<i32> seed_;
  bool descriptionIsNew_ = false, isSame_ = false;
  std::optional<bool> hasOnlyBegins_;  // of its pictures, or it has them for later times too
  i64 lastFrame_ = INT64_MAX;          // once the film has ended within it
};

}  // namespace exporting
