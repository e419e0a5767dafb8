#pragma once

#include <new>

#include "host/owned_handle.h"

// The bytes in a handle, none for a null or purged one. Good until the handle changes or moves.
inline std::span<u8> HandleBytes(Handle handle) {
  if (!handle || !*handle) return {};
  return {static_cast<u8*>(*handle), HostHandleSize(handle)};
}

// A new handle with a copy of the bytes; std::bad_alloc when the host has no memory.
inline OwnedHandle NewHandle(std::span<const u8> bytes) {
  OwnedHandle handle;
  if (HostHandleFromBytes(bytes.data(), handle.Out(), static_cast<u32>(bytes.size())) != kSuccess)
    throw std::bad_alloc();
  return handle;
}

// The same with the bytes of another handle; none for none.
inline OwnedHandle CopyOfHandle(Handle original) {
  OwnedHandle copy(original ? HostHandleDuplicateChecked(original) : nullptr);
  if (original && !copy) throw std::bad_alloc();
  return copy;
}
