#pragma once

#include "host/routine.h"

// The host has no shared resource file, until it is given back with 0.
HOST_ROUTINE(0x7E0011, StandInLackSharedResources, void(Bool8 lacking));
