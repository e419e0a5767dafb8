#pragma once

#include <optional>
#include <vector>

#include "export/data_source.h"

namespace exporting {

// One pass over a source whose samples may only change the picture before them. Key frames are
// asked for when they are wanted. Once a difference frame was seen, it is one sample after the
// other, so that each is decoded once and in order.
class SampleOrder {
 public:
  enum Use {
    kShown,
    kOnTheWay,  // to be decoded alone: then the same time has to be asked for again
    kRepeated,  // a difference frame that is still shown, and was decoded before
  };

  explicit SampleOrder(const DataSource& source) : source_(source) {}

  // As DataSource::Fetch, but a client's picture is good until the next one is asked for: its sound
  // may lie in the same place. Passes that want times alone get them as they ask.
  Status Fetch(i64 time, ExportDataRequest& sample, DataSource::Form form);

  // What was fetched has not been shown: the first sample is asked for once more.
  void BeginAgain() { end_ = 0; }
  // The next one is asked for then, whenever the last one ended.
  void LastUntil(i64 time) { end_ = time; }

  // Of the sample that was fetched last.
  Use UseOfSample() const { return use_; }
  // The one before was the same, description included. Not told of a movie that has only key
  // frames.
  bool IsSame() const { return isSame_; }
  i64 Begin() const { return begin_; }  // as far as the source was asked for it
  i64 End() const { return end_; }
  bool HasDifferences() const { return kind_ == kDifferences; }
  bool HasOnlyKeyFrames() const { return kind_ == kKeyFrames; }

 private:
  enum Kind { kUnknown, kKeyFrames, kDifferences };

  Status AskInOrder(i64 time, ExportDataRequest& sample, DataSource::Form form, i64& asked);
  Status Ask(i64 time, ExportDataRequest& sample, DataSource::Form form);
  bool LastsLonger(const ExportDataRequest& sample, i64 asked);
  i64 EndOf(const ExportDataRequest& sample, i64 asked) const;
  bool KeepsLast() const { return kind_ != kKeyFrames || source_.IsClientsOwn(); }
  void Remember(const ExportDataRequest& sample);
  bool IsLast(const ExportDataRequest& sample) const;

  DataSource source_;
  Kind kind_ = kUnknown;
  bool tellsDurations_ = false, durationWasTold_ = true;
  Use use_ = kShown;
  i64 begin_ = 0, end_ = 0;
  i64 toldEnd_ = 0;  // as the sample told it, whenever the next one is asked for
  std::vector<u8> last_;
  std::optional<i32> lastSeed_;
  bool isSame_ = false;
};

}  // namespace exporting
