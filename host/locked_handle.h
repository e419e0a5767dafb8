#pragma once

#include "host/handle_bytes.h"

// For the settings of sound codecs, which get an address alone and learn the size from its handle.
inline OwnedHandle NewLockedHandle(std::span<const u8> bytes) {
  OwnedHandle handle = NewHandle(bytes);
  HostHandleLock(handle.Get());
  return handle;
}
