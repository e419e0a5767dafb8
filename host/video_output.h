#pragma once

#include "host/components.h"
#include "host/movies.h"

// The client's default name, which stays the host's; 0 = none.
HOST_ROUTINE(0x060001, HostDefaultNameString, PString());
// Shows the host's drawing on the output; world and echo port may be 0. Called again, it replaces
// both.
HOST_ROUTINE(0x060002, HostVideoOutputAttach,
             Status(Instance output, Offscreen world, Port echoPort, i32 unused1, i32 unused2));
// Ends that; 0 also when nothing is attached.
HOST_ROUTINE(0x060003, HostVideoOutputDetach, Status(Instance output));
