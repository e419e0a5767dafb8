#include "tool/interrupts.h"

#include <unistd.h>

#include <csignal>

namespace {

volatile std::sig_atomic_t firstSignal = 0;

// One that comes just before the program begins to wait for input does not end the wait. So an
// alarm follows each second, until the program ends.
void NoteInterrupt(int signal) {
  if (firstSignal == 0) firstSignal = signal;
#ifndef _WIN32
  alarm(1);
#endif
}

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
  if (SetHandler(signal, NoteInterrupt) == SIG_IGN) SetHandler(signal, SIG_IGN);
}

}  // namespace

void DeferInterrupts() {
  Defer(SIGINT);
  Defer(SIGTERM);
#ifndef _WIN32
  Defer(SIGHUP);
  SetHandler(SIGALRM, NoteInterrupt);
  // A reader that has gone, and a limit for the size of files: the write that fails tells as well.
  SetHandler(SIGPIPE, SIG_IGN);
  SetHandler(SIGXFSZ, SIG_IGN);
#endif
}

bool Interrupted() { return firstSignal != 0; }

void EndByInterrupt() {
#ifndef _WIN32
  if (!Interrupted()) return;
  SetHandler(firstSignal, SIG_DFL);
  std::raise(firstSignal);
#endif
}
