/*
 * Copies bytes between handles, vectors and spans through the shared heap. Routines that allocate
 * or resize ask for the contents only afterwards, because that step may move them.
 */
#include "standin/memory/handles.h"

#include <algorithm>

Handle DuplicateHandle(Handle source) {
  // A null source is no failure, so the status of an earlier call must not remain.
  heap.SetLastError(kSuccess);
  if (!source) return nullptr;
  const Handle copy = heap.NewHandle(heap.HandleSize(source), false);
  if (copy) std::ranges::copy(heap.Contents(source), heap.Contents(copy).begin());
  return copy;
}

std::vector<u8> CopyOfContents(Handle handle) {
  const std::span<const u8> contents = heap.Contents(handle);
  return {contents.begin(), contents.end()};
}

Status SetContents(Handle handle, std::span<const u8> bytes) {
  if (!heap.ResizeHandle(handle, static_cast<u32>(bytes.size()))) return heap.LastError();
  std::ranges::copy(bytes, heap.Contents(handle).begin());
  return kSuccess;
}

HeapHandle NewHeapHandle(std::span<const u8> bytes) {
  HeapHandle handle(heap.NewHandle(bytes.size(), false));
  if (handle) std::ranges::copy(bytes, heap.Contents(handle.get()).begin());
  return handle;
}
