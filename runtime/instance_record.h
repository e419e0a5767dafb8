#pragma once

#include <new>

#include "host/components.h"
#include "host/memory.h"

// A component's own record of one open instance. Its first member is `Instance self`; the host
// hands the record back as the first argument of every handler.
//
//   ComponentResult Open(void*, Instance self) {
//     Compressor* compressor = NewInstanceRecord<Compressor>(self);
//     return compressor ? 0 : kOutOfMemory;
//   }
//   ComponentResult Close(Compressor* compressor, Instance) {
//     return FreeInstanceRecord(compressor);
//   }
//
// When open fails later on, the host still sends close with the record, which then frees it.

template <class Record>
Record* NewInstanceRecord(Instance self) {
  static_assert(alignof(Record) <= 8);  // no host promises more
  void* block = HostBlockNewZeroed(1, sizeof(Record));
  if (!block) return nullptr;
  Record* record = new (block) Record();
  record->self = self;
  HostComponentSetStorage(self, record);
  return record;
}

template <class Record>
ComponentResult FreeInstanceRecord(Record* record) {
  if (record) {
    record->~Record();
    HostBlockRelease(record);
  }
  return 0;
}
