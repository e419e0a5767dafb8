#pragma once

#include "runtime/system.h"

// This library's own module, known from the moment it is loaded.
HMODULE GetModuleInstance();
