#pragma once

#include "host/resources.h"

// While it lives, resources are looked for in the component's resource file and then in the host's
// shared one, if there is one.
class OpenResourceFiles {
 public:
  explicit OpenResourceFiles(Instance component) : before_(HostCurrentResourceFile()) {
    failure_ = HostSharedResourceFileOpen(&shared_);
    if (failure_ != kOutOfMemory) failure_ = HostComponentResourceFileOpenOut(component, &own_);
  }
  ~OpenResourceFiles() {
    HostComponentResourceFileClose(own_);
    HostSharedResourceFileClose(shared_);
    HostUseResourceFile(before_);
  }
  OpenResourceFiles(const OpenResourceFiles&) = delete;
  OpenResourceFiles& operator=(const OpenResourceFiles&) = delete;

  bool Ok() const { return failure_ == kSuccess; }
  Status Failure() const { return failure_; }

 private:
  static constexpr ResFile kNotOpen = -1;

  ResFile before_, shared_ = kNotOpen, own_ = kNotOpen;
  Status failure_;
};
