#pragma once

#include "export/progress.h"

namespace exporting {

// One export as its client sees it: opened once and closed once. When the file is flattened
// afterwards, writing it is four fifths of the work.
class ExportProgress {
 public:
  ExportProgress(ProgressClient client, bool flattens) : client_(client), flattens_(flattens) {}
  ExportProgress(const ExportProgress&) = delete;
  ~ExportProgress();

  bool Wanted() const { return static_cast<bool>(client_); }

  void Open();
  // Says nothing unless it is open.
  Status Written(f64 share);
  // Whether a second has passed since the last report.
  bool IsDue() const;

  // The progress procedure for whoever flattens the file; its reference constant is this.
  static Status Flattened(Movie movie, i16 message, i16 operation, Fixed done, void* progress);
  void FlatteningDone();

 private:
  const ProgressClient client_;
  const bool flattens_;
  bool open_ = false;
  u32 lastReport_ = 0;
};

}  // namespace exporting
