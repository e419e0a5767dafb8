/*
 * Connects the host's memory routines to the shared heap by entering a small function for each in
 * the routine table. The heap does the work and keeps the last status; the functions here
 * translate arguments and pass that status on as a result, through a pointer, or not at all, so
 * that the client has to ask for it. Status must therefore be read before another heap call
 * replaces it. The StandIn routines at the end set the heap's test switches and read its counters.
 */
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "host/memory.h"
#include "standin/memory/handles.h"
#include "standin/memory/heap.h"
#include "standin/resources/resource_files.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

// The many names of the memory routines are one family here: they differ in how a failure is told.

namespace {

// There is one zone, and its value is merely the heap's address; selecting a zone changes nothing.
struct ZoneRecord* const theZone = reinterpret_cast<Zone>(&heap);

// The pointer may be null, as the status is also the result.
Status Report(Status* error) {
  if (error) *error = heap.LastError();
  return heap.LastError();
}

// A null handle has size 0 and is then refused by ResizeHandle with kBadParameter. The bytes must
// not lie in an unlocked handle, which the resize may move before they are copied.
Status Append(const void* bytes, Handle handle, u32 count) {
  const u32 size = heap.HandleSize(handle);
  // Added up in 64 bits, because 0x10 + 0xFFFFFFF0 would wrap to 0 in 32 and pass for shrinking.
  if (u64{size} + count > 0x7FFFFFFF)
    heap.SetLastError(kOutOfMemory);
  else if (heap.ResizeHandle(handle, size + count) && count > 0)
    std::memcpy(heap.Contents(handle).data() + size, bytes, count);
  return heap.LastError();
}

// The heap's own SetLocked leaves the last status alone, so it is set here for the routines that
// report it.
void SetLocked(Handle handle, bool locked) {
  heap.SetLocked(handle, locked);
  heap.SetLastError(kSuccess);
}

// Releasing a resource's handle takes the resource out of its file first.
void ReleaseHandle(Handle handle) {
  // Comes first because the handle must still exist while its resource is looked up.
  if (handle) ForgetResource(handle);
  heap.ReleaseHandle(handle);
}

// With a pattern, replaces its first occurrence at or after offset; without one, the patternLength
// bytes at offset. Returns the offset just behind the replacement, or -1. In "abcabc", replacing
// "bc" by "XYZ" from 0 finds it at 1, makes "aXYZabc" and returns 1 + 3 = 4.
i32 ReplaceBytes(Handle handle, u32 offset, const void* pattern, u32 patternLength,
                 const void* replacement, u32 replacementLength, Status* status) {
  Status ignored;
  Status& result = status ? *status : ignored;
  const std::span<u8> contents = heap.Contents(handle);
  result = kBadParameter;
  if (offset > contents.size()) return -1;

  if (pattern) {
    const u8* sought = static_cast<const u8*>(pattern);
    const auto found =
        std::search(contents.begin() + offset, contents.end(), sought, sought + patternLength);
    // A pattern that does not occur is no error: the status is success and only the -1 tells.
    result = kSuccess;
    if (found == contents.end()) return -1;
    offset = static_cast<u32>(found - contents.begin());
  } else if (patternLength > contents.size() - offset) {
    return -1;
  }

  // The result is put together outside the heap before the resize, which may move or cut the
  // contents. If the resize fails, the handle still has its old bytes.
  std::vector<u8> bytes(contents.begin(), contents.begin() + offset);
  const u8* inserted = static_cast<const u8*>(replacement);
  bytes.insert(bytes.end(), inserted, inserted + replacementLength);
  const u32 end = static_cast<u32>(bytes.size());
  bytes.insert(bytes.end(), contents.begin() + offset + patternLength, contents.end());
  const bool resized = heap.ResizeHandle(handle, static_cast<u32>(bytes.size()));
  result = heap.LastError();
  if (!resized) return -1;
  std::ranges::copy(bytes, heap.Contents(handle).begin());
  return static_cast<i32>(end);
}

}  // namespace

void ServeMemory(RoutineTable& host) {
  host.Serve(HostMemoryErrorA, [] { return heap.LastError(); });
  // Fixed answers, equal to the largest size that the heap grants in one piece.
  host.Serve(HostMemoryFreeSpaceA, [](u32* total, u32* contiguous) {
    if (total) *total = 0x7FFFFFFF;
    if (contiguous) *contiguous = 0x7FFFFFFF;
  });
  host.Serve(HostMemoryMakeRoomA, [](u32) {});
  host.ServeSame(HostMemoryMakeRoomSharedA, HostMemoryMakeRoomA);
  host.Serve(HostMemoryZoneCurrentA, [] { return Zone{theZone}; });
  host.ServeSame(HostMemoryZoneSharedA, HostMemoryZoneCurrentA);
  host.Serve(HostMemoryZoneSelectA, [](Zone) {});

  host.Serve(HostBlockNew, [](u32 size) { return heap.NewBlock(size, false); });
  host.ServeSame(HostBlockNewA, HostBlockNew);
  host.ServeSame(HostBlockNewSharedA, HostBlockNew);
  // The product is taken in 64 bits: 0x10000 * 0x10000 would be 0 in 32 bits and succeed, whereas
  // the heap refuses the full value.
  host.Serve(HostBlockNewZeroed,
             [](u32 count, u32 size) { return heap.NewBlock(u64{count} * size, true); });
  host.Serve(HostBlockNewZeroedA, [](u32 size) { return heap.NewBlock(size, true); });
  host.ServeSame(HostBlockNewZeroedSharedA, HostBlockNewZeroedA);
  host.Serve(HostBlockRelease, [](void* block) { heap.ReleaseBlock(block); });
  host.ServeSame(HostBlockReleaseA, HostBlockRelease);
  // Has no result, so a client learns of a refusal from HostMemoryErrorA.
  host.Serve(HostBlockResizeA, [](void* block, u32 size) { heap.ShrinkBlock(block, size); });

  host.Serve(HostHandleNewA, [](u32 size) { return heap.NewHandle(size, false); });
  host.ServeSame(HostHandleNewSharedA, HostHandleNewA);
  host.Serve(HostHandleNewChecked, [](u32 size, Status* error) {
    const Handle handle = heap.NewHandle(size, false);
    Report(error);
    return handle;
  });
  host.Serve(HostHandleNewZeroedA, [](u32 size) { return heap.NewHandle(size, true); });
  host.Serve(HostHandleNewZeroedChecked, [](u32 size, Status* error) {
    const Handle handle = heap.NewHandle(size, true);
    Report(error);
    return handle;
  });
  host.Serve(HostHandleFromBytes, [](const void* source, Handle* handle, u32 count) {
    *handle = heap.NewHandle(count, false);
    // The handle is followed twice to reach the contents. With a count of 0 the source is not
    // read.
    if (*handle && count > 0) std::memcpy(**handle, source, count);
    return heap.LastError();
  });
  host.ServeSame(HostHandleFromBytesA, HostHandleFromBytes);
  host.Serve(HostHandleDuplicate, DuplicateHandle);
  host.Serve(HostHandleDuplicateChecked, [](Handle source, Status* error) {
    const Handle copy = DuplicateHandle(source);
    Report(error);
    return copy;
  });
  // The caller's variable is overwritten, with null on failure, and the source handle is not
  // released.
  host.Serve(HostHandleDuplicateInPlaceA, [](Handle* handle) {
    *handle = DuplicateHandle(*handle);
    return heap.LastError();
  });

  host.Serve(HostHandleSize, [](Handle handle, Status* error) {
    // Asking for a size leaves the heap's last status as it was; the success told here is
    // separate.
    if (error) *error = kSuccess;
    return heap.HandleSize(handle);
  });
  host.Serve(HostHandleSizeA, [](Handle handle) { return heap.HandleSize(handle); });
  host.Serve(HostHandleResize, [](Handle handle, u32 size) {
    heap.ResizeHandle(handle, size);
    return heap.LastError();
  });
  host.Serve(HostHandleAppend, Append);
  host.ServeSame(HostHandleAppendA, HostHandleAppend);
  host.Serve(HostHandleReplaceBytes, ReplaceBytes);
  host.Serve(HostHandleFromContentsA,
             [](void* contents) { return heap.HandleOfContents(contents); });

  host.Serve(HostHandleLock, [](Handle handle) { SetLocked(handle, true); });
  host.ServeSame(HostHandleLockA, HostHandleLock);
  host.Serve(HostHandleUnlock, [](Handle handle) { SetLocked(handle, false); });
  host.Serve(HostHandleGetState,
             [](Handle handle) { return static_cast<i8>(heap.IsLocked(handle)); });
  // Calls the heap directly, unlike lock and unlock, so that restoring a state after a failure
  // keeps the failure's status.
  host.Serve(HostHandleSetState,
             [](Handle handle, i8 state) { heap.SetLocked(handle, state != 0); });
  host.Serve(HostHandleSetResidentA, [](Handle) { heap.SetLastError(kSuccess); });
  host.Serve(HostHandleRelease, ReleaseHandle);
  host.ServeSame(HostHandleReleaseA, HostHandleRelease);

  // On failure the caller's variable stays untouched, and the last status tells of it.
  host.Serve(HostTempHandleNew, [](u32 size, Handle* handle) {
    if (const Handle made = heap.NewHandle(size, false)) *handle = made;
  });
  host.Serve(HostTempHandleLockA, [](Handle handle, Status* status) {
    // This lock can fail, so it counts as an allocation.
    if (void* pin = heap.NewBlock(0, false)) {
      // Both calls set success. Without the block neither runs, and kOutOfMemory remains for
      // Report.
      heap.ReleaseBlock(pin);
      SetLocked(handle, true);
    }
    Report(status);
  });
  host.Serve(HostTempHandleUnlockA, [](Handle handle, Status* status) {
    SetLocked(handle, false);
    Report(status);
  });
  host.Serve(HostTempHandleReleaseA, [](Handle handle, Status* status) {
    ReleaseHandle(handle);
    Report(status);
  });

  host.Serve(StandInMoveHandles, [](Bool8 on) { heap.MoveHandlesAlways(on != 0); });
  host.Serve(StandInAlignToEightOnly, [](Bool8 on) { heap.AlignToEightOnly(on != 0); });
  host.Serve(StandInFailAllocation, [](i32 count) { heap.FailAfter(count); });
  host.Serve(StandInAllocationCount, [] { return heap.AllocationCount(); });
  host.Serve(StandInListMemory, [](const char** text) {
    // Static because the client gets a pointer into it, which holds until the next listing.
    static std::string list;
    list.clear();
    const i32 count = heap.List(&list);
    *text = list.c_str();
    return count;
  });
}
