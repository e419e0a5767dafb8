#pragma once

#include <exception>

#include "support/status.h"

// The one place that turns an exception into an answer: nothing may be thrown into the host, by a
// handler or by a procedure that the host or a client calls back. Where answers have more than the
// 16 bits of a Status, their type has to be named.
template <class Answer = Status, class Work>
Answer WithoutThrowing(const Work& work) {
  try {
    return static_cast<Answer>(work());
  } catch (const std::exception&) {  // bad_alloc, or a length that no vector can have
    return kOutOfMemory;
  }
}
