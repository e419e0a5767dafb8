#pragma once

#include <exception>

#include "support/status.h"

// For procedures that the host or a client calls back: no exception may leave them.
template <class Work>
Status WithoutThrowing(Work work) {
  try {
    return static_cast<Status>(work());
  } catch (const std::exception&) {  // bad_alloc, or a length that no vector can have
    return kOutOfMemory;
  }
}
