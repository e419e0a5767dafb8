#include "standin/memory/handles.h"

#include <algorithm>

Handle DuplicateHandle(Handle source) {
  heap.SetLastError(kSuccess);
  if (!source) return nullptr;
  const Handle copy = heap.NewHandle(heap.HandleSize(source), false);
  if (copy) std::ranges::copy(heap.Contents(source), heap.Contents(copy).begin());
  return copy;
}
