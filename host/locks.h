#pragma once

#include "host/routine.h"
#include "host/types.h"

using HostLock = struct HostLockRecord*;

// New lock; 0 on failure.
HOST_ROUTINE(0x260001, HostRuntimeLockNew, HostLock());
// Waits for the lock and takes it. The thread that holds it may take it again.
HOST_ROUTINE(0x260002, HostRuntimeLockAcquire, void(HostLock lock));
// Gives the lock back, once for each HostRuntimeLockAcquire.
HOST_ROUTINE(0x260003, HostRuntimeLockRelease, void(HostLock lock));
// Frees the lock; 0 does nothing.
HOST_ROUTINE(0x260004, HostRuntimeLockDispose, void(HostLock lock));
