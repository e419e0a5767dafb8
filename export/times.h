#pragma once

#include <algorithm>
#include <utility>

#include "host/arithmetic.h"
#include "support/numbers.h"

namespace exporting {

// In coarser time scales whole pictures, or portions of sound, may lie between two units.
constexpr i32 kFineScale = 600;

// By how much times are off that were rounded. Coarse scales have none to spare.
constexpr i64 Millisecond(i32 timeScale) {
  return timeScale < kFineScale ? 0 : std::max(timeScale / 1000, 1);
}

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

// How many whole units a frame lasts at a positive rate. The last one may lack a hundredth: at
// 30000/1001 a second, rounded to 16.16, it is 1000.99994 units of 30000.
inline i32 FrameDurationAt(Fixed rate, i32 timeScale) {
  const i64 second = i64{timeScale} << 16;
  return std::max(Saturate<i32>((second + rate / 100) / rate), 1);
}

}  // namespace exporting
