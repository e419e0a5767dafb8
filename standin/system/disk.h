#pragma once

#include <utility>

#include "support/status.h"

// The room that writes find. Whatever writes for a client, to a file or through a data handler,
// asks once before each write, and writes nothing when it is refused.
class Disk {
 public:
  Status AdmitWrite() {
    if (writesLeft_ == 0) {
      refused_ = true;
      return kDiskFull;
    }
    if (writesLeft_ > 0) --writesLeft_;
    return kSuccess;
  }

  // Negative: never. Answers whether a write was refused since the order before.
  bool FillAfter(i32 writes) {
    writesLeft_ = writes;
    return std::exchange(refused_, false);
  }

 private:
  i32 writesLeft_ = -1;
  bool refused_ = false;
};

inline Disk disk;
