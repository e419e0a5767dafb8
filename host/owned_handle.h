#pragma once

#include <span>
#include <utility>

#include "host/memory.h"

// A handle that is released with its owner, whichever way the owner ends.
class OwnedHandle {
 public:
  OwnedHandle() = default;
  explicit OwnedHandle(Handle handle) : handle_(handle) {}
  OwnedHandle(OwnedHandle&& other) : handle_(other.Take()) {}
  OwnedHandle& operator=(OwnedHandle&& other) {
    Reset(other.Take());
    return *this;
  }
  ~OwnedHandle() { Reset(nullptr); }

  Handle Get() const { return handle_; }
  explicit operator bool() const { return handle_ != nullptr; }

  // Gives the handle to the caller.
  Handle Take() { return std::exchange(handle_, nullptr); }
  void Reset(Handle handle) {
    if (const Handle old = std::exchange(handle_, handle)) HostHandleRelease(old);
  }

  // For a routine that stores a new handle in a variable.
  Handle* Out() {
    Reset(nullptr);
    return &handle_;
  }

 private:
  Handle handle_ = nullptr;
};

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
