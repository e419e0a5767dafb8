#pragma once

// Loops that the compiler vectorizes well gain much from AVX2, which not every processor has. They
// are written once and compiled twice: callers pass the loop as a function object and, in tests and
// benchmarks, may ask for the plain form that other processors run.

enum class Vectors { kPlain, kAvx2 };

inline Vectors BestVectors() {
  static const Vectors best = __builtin_cpu_supports("avx2") ? Vectors::kAvx2 : Vectors::kPlain;
  return best;
}

template <class Loop, class... Arguments>
[[gnu::target("avx2"), gnu::flatten]] void RunWithAvx2(const Loop& loop, Arguments... arguments) {
  loop(arguments...);
}

// What the loop reads and writes must come in as arguments: it may alias what a lambda captures.
template <class Loop, class... Arguments>
void RunVectorized(Vectors vectors, const Loop& loop, Arguments... arguments) {
  if (vectors == Vectors::kAvx2)
    RunWithAvx2(loop, arguments...);
  else
    loop(arguments...);
}
