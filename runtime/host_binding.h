#pragma once

#include "host/components.h"

// The library never links the host. The first host routine that is called runs the binder, which
// finds and loads Lumetra.lms and looks its entry points up by name. Until that has succeeded every
// routine answers as one that was not entered (host/routine.h), and each call tries again.

// Hands a parameter block to a handler through the host.
ComponentResult CallWithStorage(void* storage, ComponentParamBlock* block,
                                ComponentHandler handler);

// Whether the host's file version is at least 7.0.2.0. Some constants are only there from then on.
bool HostSupportsRoutine(u32 number);
