#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "win32/windows.h"

// A named mutex is shared by all that open the name in this copy of the layer, which is as far as
// the library's own use of them goes: it guards tables in the process's memory.

namespace {

struct MutexHandle {
  std::shared_ptr<std::recursive_mutex> mutex;
};

std::mutex namesGuard;
std::map<std::string, std::weak_ptr<std::recursive_mutex>> names;

}  // namespace

HANDLE CreateMutexA(void*, BOOL owned, const char* name) {
  std::shared_ptr<std::recursive_mutex> mutex;
  {
    const std::lock_guard guard(namesGuard);
    if (name) mutex = names[name].lock();
    if (!mutex) mutex = std::make_shared<std::recursive_mutex>();
    if (name) names[name] = mutex;
  }
  if (owned) mutex->lock();
  return new MutexHandle{mutex};
}

DWORD WaitForSingleObject(HANDLE object, DWORD) {
  static_cast<MutexHandle*>(object)->mutex->lock();
  return WAIT_OBJECT_0;
}

BOOL ReleaseMutex(HANDLE mutex) {
  static_cast<MutexHandle*>(mutex)->mutex->unlock();
  return TRUE;
}

BOOL CloseHandle(HANDLE object) {
  delete static_cast<MutexHandle*>(object);
  return TRUE;
}
