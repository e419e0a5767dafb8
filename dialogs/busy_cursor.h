#pragma once

#include "host/runtime_services.h"

// Until another is set.
inline void ShowBusyCursor() {
  if (const Handle cursor = HostCursorGet(kBusyCursor)) HostCursorSet(cursor);
}
