#pragma once

#include "host/runtime_services.h"

// No clock runs behind it: it keeps what it was told.
struct TimeBaseRecord {
  Fixed rate = 0;
  TimeRecord time{};
};
