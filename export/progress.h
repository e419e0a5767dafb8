#pragma once

#include "host/movies.h"

namespace exporting {

// The client's progress procedure, as selector 132 sets it.
struct ProgressClient {
  ProgressCallback proc = nullptr;
  void* refCon = nullptr;

  explicit operator bool() const { return proc != nullptr; }

  // A status other than 0 from an update ends the export, and is its result.
  Status Send(Movie movie, i16 message, i16 operation, Fixed done) const {
    return proc ? proc(movie, message, operation, done, refCon) : kSuccess;
  }
};

}  // namespace exporting
