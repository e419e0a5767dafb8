#pragma once

#include <memory>
#include <new>

#include "support/types.h"

// Memory for the large records of video compressors. Small blocks come from the host's zones and
// large ones from its temporary memory, which keeps the zones free; each serves when the other is
// used up.

// A block filled with zeros, or 0. It is aligned to 8 bytes only.
void* NewStoreBlock(u32 size);
void FreeStoreBlock(void* block);

struct StoredDeleter {
  void* block = nullptr;

  template <class Record>
  void operator()(Record* record) const {
    record->~Record();
    FreeStoreBlock(block);
  }
};
template <class Record>
using Stored = std::unique_ptr<Record, StoredDeleter>;

// Empty without memory. The record's constructor must not throw.
template <class Record, class... Arguments>
Stored<Record> NewStored(const Arguments&... arguments) {
  std::size_t room = sizeof(Record) + alignof(Record);
  void* const block = NewStoreBlock(static_cast<u32>(room));
  if (!block) return nullptr;
  void* place = block;
  std::align(alignof(Record), sizeof(Record), place, room);
  return {new (place) Record(arguments...), StoredDeleter{block}};
}
