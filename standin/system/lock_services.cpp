#include <mutex>

#include "host/locks.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"

struct HostLockRecord {
  std::recursive_mutex mutex;
};

// Any thread may take a lock, so taking one does not ask the heap whether it is alive.
void ServeLocks(RoutineTable& host) {
  host.Serve(HostRuntimeLockNew, [] { return NewObject<HostLockRecord>(); });
  host.Serve(HostRuntimeLockAcquire, [](HostLock lock) {
    if (lock) lock->mutex.lock();
  });
  host.Serve(HostRuntimeLockRelease, [](HostLock lock) {
    if (lock) lock->mutex.unlock();
  });
  host.Serve(HostRuntimeLockDispose, [](HostLock lock) { DeleteObject(lock); });
}
