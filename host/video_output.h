#pragma once

#include "host/components.h"
#include "host/movies.h"

// The client's default name, owned by the host; 0 = none, which gives an empty client name.
HOST_ROUTINE(0x060001, HostDefaultNameString, PString());
// Shows the host's drawing on the output; world and echo port may each be 0. Called again while
// attached it replaces both.
HOST_ROUTINE(0x060002, HostVideoOutputAttach,
             Status(Instance output, Offscreen world, Port echoPort, i32 unused1, i32 unused2));
// Undoes it; answers 0 also when not attached.
HOST_ROUTINE(0x060003, HostVideoOutputDetach, Status(Instance output));
