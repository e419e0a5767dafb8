#pragma once

#include <optional>

#include "export/questions.h"
#include "formats/data_sources.h"
#include "support/numbers.h"

namespace formats {

using exporting::DurationOf, exporting::LongestDuration;

// When a frame (from 0) begins at a positive rate, for headers and progress: rounded once, so that
// no error adds up.
inline i64 FrameTime(i64 frame, i32 timeScale, Fixed frameRate) {
  return MultiplyDivide(frame, i64{timeScale} << 16, frameRate);
}

// How long each frame of an output lasts, in a scale of its own.
struct FrameLength {
  i64 duration, timeScale;

  // The rate is positive.
  static constexpr FrameLength AtRate(Fixed rate) { return {0x10000, rate}; }
};

inline i64 EndOf(const ExportDataRequest& sample) {
  return i64{sample.actualTime} + sample.sampleDuration;
}

// The time at which a source, in its scale, shows the picture that belongs to a frame (from 0).
// Movies begin their pictures at whole units, and not all of them at the nearest: the end of the
// sample that was read last tells where the next one begins.
i64 PictureTime(i64 frame, FrameLength length, i32 timeScale, i64 lastSampleEnd);

// Questions about the settings of the source's track.
exporting::Questions QuestionsTo(const DataSource& source);

// One pass over the pictures of a source; exporting::SoundRuns reads sound.
class SourceReader {
 public:
  explicit SourceReader(const DataSource& source) : source_(source) {}

  const DataSource& Source() const { return source_; }

  // The sample at a time of the source's scale; kEndOfData behind the last one. One that is of
  // another kind, or lacks a whole description, is kBadParameter.
  Status Fetch(i64 time);
  // The sample of a frame (from 0) of the output.
  Status FetchFrame(i64 frame, FrameLength length) { return Fetch(TimeOf(frame, length)); }
  i64 TimeOf(i64 frame, FrameLength length) const {
    return PictureTime(frame, length, source_.timeScale, EndOf(sample_));
  }

  // Of the sample that was fetched, and good until the next one is.
  const ExportDataRequest& Sample() const { return sample_; }
  std::span<const u8> Data() const { return exporting::DataOf(sample_); }
  Handle Description() const { return sample_.description; }
  // The first one is, whatever its seed.
  bool DescriptionIsNew() const { return descriptionIsNew_; }

 private:
  DataSource source_;
  ExportDataRequest sample_{};
  std::optional<i32> seed_;
  bool descriptionIsNew_ = false;
};

}  // namespace formats
