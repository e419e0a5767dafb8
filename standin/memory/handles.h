#pragma once

#include <memory>

#include "standin/memory/heap.h"

// A handle that a model of the host owns.
struct HandleReleaser {
  void operator()(Handle handle) const { heap.ReleaseHandle(handle); }
};
using HeapHandle = std::unique_ptr<std::remove_pointer_t<Handle>, HandleReleaser>;

// Null for null, and without memory, which heap.LastError() then tells.
Handle DuplicateHandle(Handle source);
