#include <mutex>
#include <new>

#include "host/locks.h"
#include "standin/areas.h"
#include "standin/memory/heap.h"

struct HostLockRecord {
  std::recursive_mutex mutex;
};

// Locks lie in the heap, so that one left over is seen like any other memory.
void ServeLocks(RoutineTable& host) {
  host.Serve(HostRuntimeLockNew, []() -> HostLock {
    void* block = heap.NewBlock(sizeof(HostLockRecord), false);
    return block ? new (block) HostLockRecord : nullptr;
  });
  host.Serve(HostRuntimeLockAcquire, [](HostLock lock) {
    if (lock) lock->mutex.lock();
  });
  host.Serve(HostRuntimeLockRelease, [](HostLock lock) {
    if (lock) lock->mutex.unlock();
  });
  host.Serve(HostRuntimeLockDispose, [](HostLock lock) {
    if (!lock) return;
    lock->~HostLockRecord();
    heap.ReleaseBlock(lock);
  });
}
