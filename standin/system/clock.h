#pragma once

#include <chrono>
#include <optional>

#include "host/events.h"

// The host's ticks: real time, plus what waiting has added. Nobody sleeps.
class TickClock {
 public:
  u32 Now() const { return added_ + (stoppedAt_ ? *stoppedAt_ : RealTicks()); }
  void Wait(u32 ticks) { added_ += ticks; }

  // While it is stopped only waiting counts, so that the speed of the machine decides nothing.
  void Stop() {
    if (!stoppedAt_) stoppedAt_ = RealTicks();
  }
  void Resume() {
    if (stoppedAt_) added_ -= RealTicks() - *stoppedAt_;
    stoppedAt_.reset();
  }

 private:
  using Source = std::chrono::steady_clock;

  u32 RealTicks() const {
    using Ticks = std::chrono::duration<i64, std::ratio<1, kTicksPerSecond>>;
    return static_cast<u32>(std::chrono::duration_cast<Ticks>(Source::now() - start_).count());
  }

  Source::time_point start_ = Source::now();
  std::optional<u32> stoppedAt_;
  u32 added_ = 0;
};

inline TickClock tickClock;
