#pragma once

#include <string>

#include "host/types.h"

// Which component call is running; memory remembers the one that made it.
struct CallOrigin {
  Component component = 0;  // 0 = a client's own code
  i16 selector = 0;
};

CallOrigin CurrentCall();
std::string Describe(CallOrigin origin);
