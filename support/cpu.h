#pragma once

#include <algorithm>
#include <atomic>

#include "support/scope_exit.h"

// The one place that asks the processor. Each level includes those before it. Every processor has
// SSE2; kPlain is there for LimitCpu.
enum class Cpu { kPlain, kSse2, kSsse3, kAvx2 };

namespace detail {
inline std::atomic<Cpu> cpuLimit = Cpu::kAvx2;
}

// Kernels are picked by it: CpuLevel() >= Cpu::kAvx2. Ask for each row, picture or buffer; an
// answer kept in a static would not follow LimitCpu.
inline Cpu CpuLevel() {
  const Cpu present = __builtin_cpu_supports("avx2")    ? Cpu::kAvx2
                      : __builtin_cpu_supports("ssse3") ? Cpu::kSsse3
                                                        : Cpu::kSse2;
  return std::min(present, detail::cpuLimit.load(std::memory_order_relaxed));
}

// For tests and timings: while the answer lives, engines run as on a processor of that level. It
// holds for the engines linked into the caller, not for a library that the host has loaded.
[[nodiscard]] inline auto LimitCpu(Cpu level) {
  return ScopeExit([before = detail::cpuLimit.exchange(level)] { detail::cpuLimit = before; });
}
