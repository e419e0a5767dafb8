#pragma once

#include <optional>

#include "export/data_source.h"
#include "host/audio_converters.h"
#include "host/owned_handle.h"

namespace exporting {

// The sound of a source, cut into runs of one description: each needs a conversion of its own.
class SoundRuns {
 public:
  explicit SoundRuns(const DataSource& source) : source_(source) {}

  bool InRun() const { return runSeed_.has_value(); }
  // kEndOfData behind the last one.
  Status BeginRun();
  void EndRun() { runSeed_.reset(); }
  // Of the run that has just begun. The description is in the lowest version that can say it, which
  // is all that the older converter knows.
  SoundDescHandle Description() const {
    return description_ ? description_.Get() : sample_.description;
  }
  i32 Seed() const { return sample_.descriptionSeed; }

  // The run's next sample, or null at its end. A failure of the source ends the run too.
  const ExportDataRequest* NextSample();
  // Its data alone; empty at the end.
  std::span<const u8> NextData();
  Status Failure() const { return sourceStatus_ != kEndOfData ? sourceStatus_ : kSuccess; }

  // How far the source was asked, in its scale.
  i64 Time() const { return time_; }

 private:
  Status Fetch();
  Status ReadDescription();
  void BeginClip();
  Status PassSample();
  Status KeepForNextRun();
  u64 FramesInSample() const;
  void MoveOn(u64 frames);
  Status HoldSilence();

  const DataSource source_;
  ExportDataRequest sample_{};
  bool holdsSample_ = false;  // that the conversion has not had yet
  Status sourceStatus_ = kSuccess;
  std::optional<i32> runSeed_;

  std::optional<i32> describedSeed_;
  OwnedHandle description_;  // null where the source's own will do
  StreamFormatRecord format_{};

  // The end of the sound so far, rounded up, and by how much, so that no rounding adds up.
  i64 time_ = 0;
  f64 roundedBy_ = 0;
  u32 samplesWithoutFrame_ = 0;

  u64 pauseLeft_ = 0;      // in frames
  std::vector<u8> bytes_;  // of a sample that does not lie with the source
};

// Good until the handle moves.
inline SoundFormatDesc& SoundFormatOf(SoundDescHandle description) {
  return *static_cast<SoundFormatDesc*>(*description);
}

}  // namespace exporting
