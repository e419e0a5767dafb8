#pragma once

#include <optional>

#include "export/questions.h"
#include "formats/data_sources.h"
#include "support/numbers.h"

namespace formats {

// When a frame (from 0) begins at a positive rate: rounded once, so that no error adds up.
inline i64 FrameTime(i64 frame, i32 timeScale, Fixed frameRate) {
  return MultiplyDivide(frame, i64{timeScale} << 16, frameRate);
}

// Questions about the settings of the source's track.
exporting::Questions QuestionsTo(const DataSource& source);

// How long the source lasts, in that scale, if it says so.
std::optional<i64> DurationOf(const DataSource& source, i32 timeScale);
// Nothing unless every source that there is says so.
std::optional<i64> LongestDuration(std::initializer_list<std::optional<DataSource>> sources,
                                   i32 timeScale);

// One pass over the samples of a source.
class SourceReader {
 public:
  explicit SourceReader(const DataSource& source) : source_(source) {}

  const DataSource& Source() const { return source_; }

  // The sample at a time of the source's scale; kEndOfData behind the last one. One that is of
  // another kind, or lacks a whole description, is kBadParameter.
  Status Fetch(i64 time);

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
