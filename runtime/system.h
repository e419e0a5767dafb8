#pragma once

// The calls of Windows that the library makes, on every build.
#ifdef _WIN32
#include <windows.h>
#undef DrawState  // a record of the host has that name
#else
#include "win32/windows.h"
#endif
