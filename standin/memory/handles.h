#pragma once

#include <memory>
#include <vector>

#include "standin/memory/heap.h"

// A handle that a model of the host owns.
struct HandleReleaser {
  void operator()(Handle handle) const { heap.ReleaseHandle(handle); }
};
using HeapHandle = std::unique_ptr<std::remove_pointer_t<Handle>, HandleReleaser>;

// Null for null, and without memory, which heap.LastError() then tells.
Handle DuplicateHandle(Handle source);

// A copy, which allocations do not move; empty for null.
std::vector<u8> CopyOfContents(Handle handle);
// Gives the handle the size of the bytes, which must not lie in a handle, and the bytes.
Status SetContents(Handle handle, std::span<const u8> bytes);

// With a copy of bytes that lie in no handle; null without memory.
HeapHandle NewHeapHandle(std::span<const u8> bytes);
