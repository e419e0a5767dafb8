#include "tool/interrupts.h"

#include <csignal>

namespace {

volatile std::sig_atomic_t interrupted = 0;

void Defer(int signal) {
  // What the caller has ignored, as nohup does, stays so.
  if (std::signal(signal, [](int) { interrupted = 1; }) == SIG_IGN) std::signal(signal, SIG_IGN);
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
