#pragma once

#include <deque>
#include <span>
#include <string>
#include <typeinfo>
#include <unordered_map>
#include <unordered_set>

#include "host/types.h"
#include "standin/memory/call_origin.h"

// One heap for fixed blocks and relocatable handles. Every piece of memory lies in an allocation of
// its own, so that a sanitizer sees each byte that is touched outside it.
//
// A handle is the address of its record's first member, which holds the address of the contents;
// null there means that the contents are gone while the handle still exists (a purged resource).
class Heap {
 public:
  void* NewBlock(u64 size, bool zeroed);
  void ReleaseBlock(void* block);
  bool ShrinkBlock(void* block, u32 size);

  // For objects.h: the kind of object that lives in a block, null for none.
  void SetKind(void* block, const std::type_info* kind) { blocks_.at(block).kind = kind; }
  bool HasKind(const void* address, const std::type_info& kind) const;
  // Releases a block without giving its address to the next ones, for which a client's stale copy
  // of it would be taken. LastError() stays: cleaning up after a failure does not hide it.
  void RetireBlock(void* block);

  Handle NewHandle(u64 size, bool zeroed);
  void ReleaseHandle(Handle handle);
  bool ResizeHandle(Handle handle, u32 size);
  std::span<u8> Contents(Handle handle);
  u32 HandleSize(Handle handle) { return static_cast<u32>(Contents(handle).size()); }
  void SetLocked(Handle handle, bool locked);
  bool IsLocked(Handle handle);
  bool IsHandle(Handle handle) const { return handles_.contains(handle); }
  Handle HandleOfContents(const void* contents) const;

  // Resources whose contents are not loaded.
  void DropContents(Handle handle);

  // The status of the last call that allocates, resizes, locks or releases.
  Status LastError() const { return lastError_; }
  void SetLastError(Status status) { lastError_ = status; }

  // What StandIn... routines ask for.
  void MoveHandlesAlways(bool on) { moveAlways_ = on; }
  void AlignToEightOnly(bool on) { alignsToEightOnly_ = on; }
  void FailAfter(i32 count) { failAfter_ = count; }
  i32 AllocationCount() const { return allocations_; }
  i32 List(std::string* text) const;
  // What a component keeps beyond its instances is not listed.
  void KeepForGood(Handle handle) { kept_.insert(handle); }

 private:
  struct HandleRecord {
    void* contents;
    u32 size, capacity;
    bool locked;
    CallOrigin maker;
  };
  struct BlockRecord {
    u32 size;
    CallOrigin maker;
    const std::type_info* kind = nullptr;
  };

  bool CountAllocation(u64 size);
  void* Allocate(u64 size, bool zeroed);
  void* NewMemory(std::size_t size) const;
  HandleRecord& Record(Handle handle);
  void MoveUnlocked();

  std::unordered_map<const void*, BlockRecord> blocks_;
  std::deque<void*> retired_;  // the oldest first
  std::unordered_map<Handle, HandleRecord*> handles_;
  std::unordered_set<Handle> kept_;
  Status lastError_ = kSuccess;
  bool moveAlways_ = false, alignsToEightOnly_ = false;
  i32 failAfter_ = -1;
  i32 allocations_ = 0;
};

extern Heap& heap;

// The bytes of a handle as a record of type T.
template <class T>
T& RecordIn(Handle handle) {
  return *static_cast<T*>(*handle);
}
