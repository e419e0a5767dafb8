#pragma once

#include "host/owned_handle.h"
#include "settings/stdvideo/instance.h"

namespace stdvideo {

// Takes back what happens to the stored settings from here on, unless that is kept.
class Rollback {
 public:
  explicit Rollback(Video& video)
      : video_(video), failure_(CallStdCompressionGetInfo(video.stdc, 'ssta', before_.Out())) {}
  ~Rollback() {
    if (before_) video_.Write('ssta', before_.Get());
  }
  Rollback(const Rollback&) = delete;

  ComponentResult Failure() const { return failure_; }
  void Keep() { before_.Reset(); }

 private:
  Video& video_;
  OwnedHandle before_;
  ComponentResult failure_;
};

}  // namespace stdvideo
