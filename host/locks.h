#pragma once

#include "host/routine.h"
#include "host/types.h"

// 0 = none.
using HostLock = struct HostLockRecord*;

// New lock, released; 0 on failure (callers answer -108).
HOST_ROUTINE(0x260001, HostRuntimeLockNew, HostLock());
HOST_ROUTINE(0x260002, HostRuntimeLockAcquire, void(HostLock lock));
// Gives it back, once for each acquire.
HOST_ROUTINE(0x260003, HostRuntimeLockRelease, void(HostLock lock));
// Frees it; 0 does nothing.
HOST_ROUTINE(0x260004, HostRuntimeLockDispose, void(HostLock lock));
