#include "tool/interrupts.h"

#include <csignal>

namespace {

volatile std::sig_atomic_t interrupted = 0;

// A second signal of a kind ends the program. On Linux std::signal would keep the handler, and
// would have the program go on waiting for input.
#ifdef _WIN32
const auto HandleOnce = std::signal;
#else
const auto HandleOnce = sysv_signal;
#endif

void Defer(int signal) {
  // What the caller has ignored, as nohup does, stays so.
  if (HandleOnce(signal, [](int) { interrupted = 1; }) == SIG_IGN) std::signal(signal, SIG_IGN);
}

}  // namespace

void DeferInterrupts() {
  Defer(SIGINT);
  Defer(SIGTERM);
#ifdef SIGHUP  // not on Windows
  Defer(SIGHUP);
#endif
}

bool Interrupted() { return interrupted; }
