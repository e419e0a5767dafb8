#pragma once

#include <utility>

#include "host/arithmetic.h"

namespace exporting {

// Whether what a source answers to 'dura' can be the duration of a movie. Others count as no
// answer.
inline bool IsDuration(const TimeRecord& answer) {
  return answer.scale > 0 && answer.value >= 0 && std::in_range<i32>(answer.value / answer.scale);
}

// A time in another scale, rounded toward zero as the host does it.
inline i64 Rescaled(i64 time, i32 from, i32 to) {
  TimeRecord record{time, from, nullptr};
  HostTimeRecordRescale(&record, to);
  return record.value;
}

// The first time in the other scale that is not before it.
inline i64 RescaledUp(i64 time, i32 from, i32 to) {
  const i64 down = Rescaled(time, from, to);
  return Rescaled(down, to, from) < time ? down + 1 : down;
}

}  // namespace exporting
