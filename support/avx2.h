#pragma once

#include "support/cpu.h"

// Loops that the compiler vectorizes well gain much from AVX2, which not every processor has. They
// are written once, as a function object, and compiled twice.

template <class Loop, class... Arguments>
[[gnu::target("avx2"), gnu::flatten]] void RunWithAvx2(const Loop& loop, Arguments... arguments) {
  loop(arguments...);
}

// What the loop reads and writes must come in as arguments: it may alias what a lambda captures.
template <class Loop, class... Arguments>
void RunVectorized(const Loop& loop, Arguments... arguments) {
  if (CpuLevel() >= Cpu::kAvx2)
    RunWithAvx2(loop, arguments...);
  else
    loop(arguments...);
}
