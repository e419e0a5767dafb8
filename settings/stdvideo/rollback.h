#pragma once

#include "host/owned_handle.h"
#include "settings/records.h"
#include "settings/stdvideo/instance.h"

namespace stdvideo {

// Takes back what happens to the stored settings from here on, unless that is kept.
class Rollback {
 public:
  explicit Rollback(Video& video)
      : video_(video),
        compressor_(video.Read<settings::SptlRecord>('sptl')),
        failure_(CallStdCompressionGetInfo(video.stdc, 'ssta', before_.Out())) {}
  ~Rollback() {
    if (!before_) return;
    video_.Write('ssta', before_.Get());
    // That leaves out a component whose maker 'cmfr' does not name, as where 'sptl' was set alone.
    if (compressor_.codec != 0) video_.Write('sptl', compressor_);
  }
  Rollback(const Rollback&) = delete;

  ComponentResult Failure() const { return failure_; }
  void Keep() { before_.Reset(); }

 private:
  Video& video_;
  const settings::SptlRecord compressor_;
  OwnedHandle before_;
  ComponentResult failure_;
};

}  // namespace stdvideo
