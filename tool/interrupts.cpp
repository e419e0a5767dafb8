#include "tool/interrupts.h"

#include <csignal>

namespace {

volatile std::sig_atomic_t interrupted = 0;

using Handler = void (*)(int);

// Answers the handler before. Unlike std::signal on Linux, it lets a read that waits for input give
// up.
#ifdef _WIN32
const auto SetHandler = std::signal;
#else
Handler SetHandler(int signal, Handler handler) {
  struct sigaction wanted = {}, before = {};
  wanted.sa_handler = handler;
  sigaction(signal, &wanted, &before);
  return before.sa_handler;
}
#endif

void Defer(int signal) {
  // What the caller has ignored, as nohup does, stays so.
  if (SetHandler(signal, [](int) { interrupted = 1; }) == SIG_IGN) SetHandler(signal, SIG_IGN);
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
