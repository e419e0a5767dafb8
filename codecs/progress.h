#pragma once

#include "support/status.h"

// The host's procedure that follows a codec's work. Each call answers kStoppedByProgress when it
// wants the work stopped.
struct Progress {
  enum Message : i16 { kOpen, kFractionDone, kClose };

  Status (*proc)(i16 message, Fixed done, void* refCon) = nullptr;  // none: nobody follows
  void* refCon = nullptr;

  Status Open() const { return Tell(kOpen, 0); }
  Status Report(Fixed done) const { return Tell(kFractionDone, done); }
  Status Close() const { return Tell(kClose, 0); }

 private:
  Status Tell(Message message, Fixed done) const {
    return proc && proc(message, done, refCon) != kSuccess ? kStoppedByProgress : kSuccess;
  }
};
