#pragma once

#include <span>

#include "host/memory.h"
#include "host/owned.h"

using OwnedHandle = Owned<Handle, HostHandleRelease>;

// Keeps a handle's contents in place, and lets them move again unless they were locked before.
class HandleLock {
 public:
  explicit HandleLock(Handle handle) : handle_(handle), state_(HostHandleGetState(handle)) {
    HostHandleLock(handle);
  }
  ~HandleLock() { HostHandleSetState(handle_, state_); }
  HandleLock(const HandleLock&) = delete;
  HandleLock& operator=(const HandleLock&) = delete;

  std::span<u8> Bytes() const { return {static_cast<u8*>(*handle_), HostHandleSize(handle_)}; }

 private:
  Handle handle_;
  i8 state_;
};
