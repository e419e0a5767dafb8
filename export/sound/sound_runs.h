#pragma once

#include <optional>

#include "export/data_source.h"

namespace exporting {

// The sound of a source, cut into runs of one description: each needs a conversion of its own.
class SoundRuns {
 public:
  explicit SoundRuns(const DataSource& source) : source_(source) {}

  bool InRun() const { return runSeed_.has_value(); }
  // kEndOfData behind the last one.
  Status BeginRun();
  void EndRun() { runSeed_.reset(); }
  // Of the run that has just begun.
  SoundDescHandle Description() const { return sample_.description; }

  // The run's next sample, or null at its end. A failure of the source ends the run too.
  const ExportDataRequest* NextSample();
  Status Failure() const { return sourceStatus_ != kEndOfData ? sourceStatus_ : kSuccess; }

 private:
  Status Fetch();

  const DataSource source_;
  ExportDataRequest sample_{};
  bool holdsSample_ = false;  // that the conversion has not had yet
  Status sourceStatus_ = kSuccess;
  std::optional<i32> runSeed_;
  i32 sourceRate_ = 0;
  i64 requestTime_ = 0;
};

// Good until the handle moves.
inline SoundFormatDesc& SoundFormatOf(SoundDescHandle description) {
  return *static_cast<SoundFormatDesc*>(*description);
}

}  // namespace exporting
