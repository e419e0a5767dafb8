#pragma once

#include <string>

#include "host/types.h"

// Which component call is running; memory remembers the one that made it.
struct CallOrigin {
  FourCC type = 0, subtype = 0, manufacturer = 0;  // of the component; all 0 = a client's own code
  i16 selector = 0;
};

CallOrigin CurrentCall();
std::string Describe(CallOrigin origin);

// Marks a call as the running one for as long as it lives.
class RunningCall {
 public:
  explicit RunningCall(CallOrigin origin);
  ~RunningCall();
  RunningCall(const RunningCall&) = delete;
  RunningCall& operator=(const RunningCall&) = delete;

 private:
  CallOrigin caller_;
};
