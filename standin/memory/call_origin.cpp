/*
 * Holds the origin of the running call in one variable, which each RunningCall replaces and later
 * puts back, so nested calls must end innermost first.
 */
#include "standin/memory/call_origin.h"

#include <utility>

#include "support/code_text.h"

namespace {

CallOrigin running;

}  // namespace

CallOrigin CurrentCall() { return running; }

std::string Describe(CallOrigin origin) {
  if (origin.type == 0) return "the client";
  return CodeText(origin.type) + " " + CodeText(origin.subtype) + " " +
         CodeText(origin.manufacturer) + ", selector " + std::to_string(origin.selector);
}

RunningCall::RunningCall(CallOrigin origin) : caller_(std::exchange(running, origin)) {}
RunningCall::~RunningCall() { running = caller_; }
