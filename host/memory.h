#pragma once

#include "host/routine.h"
#include "host/types.h"

// Blocks stay where they are. The contents of a handle may move with every call of a memory
// routine, unless the handle is locked; *handle is always their address, or 0 when they are gone
// (purged, or a resource that is not loaded yet).

// One heap is behind all routines: what one of them made, every other one takes. The names differ
// in how a failure is told.

// Out of memory is -108 and a result of 0. Size 0 gives a usable block or handle, not 0. Contents
// are undefined unless the name says Zeroed, and aligned to 8 bytes.

// Every routine that allocates, resizes, copies into a handle, locks or releases sets the status
// that HostMemoryErrorA reads; the others leave it alone. An error variable that is given is also
// written on success.

// A locked handle shrinks but does not grow: that fails with -108 and changes nothing.

using Zone = struct ZoneRecord*;

// ---- Status and zones ----

// Status of the last memory call, 0 or -108; read right after the call, after successful ones too.
HOST_ROUTINE(0x1E0001, HostMemoryErrorA, Status());
// Free bytes of the current zone, and the largest piece among them.
HOST_ROUTINE(0x1E0002, HostMemoryFreeSpaceA, void(u32* total, u32* contiguous));
// Makes room in the current zone; may do nothing.
HOST_ROUTINE(0x1E0003, HostMemoryMakeRoomA, void(u32 size));
// The same for the shared zone.
HOST_ROUTINE(0x1E0004, HostMemoryMakeRoomSharedA, void(u32 size));
// The current zone, saved before another is selected.
HOST_ROUTINE(0x1E0005, HostMemoryZoneCurrentA, Zone());
// Makes a zone current.
HOST_ROUTINE(0x1E0006, HostMemoryZoneSelectA, void(Zone zone));
// The shared zone, which outlives instances.
HOST_ROUTINE(0x1E0007, HostMemoryZoneSharedA, Zone());

// ---- Blocks ----

// Fixed block, or 0.
HOST_ROUTINE(0x1E0008, HostBlockNew, void*(u32 size));
// Same as HostBlockNew. A transcoder hands such a block to the host as converted data and gets it
// back to release.
HOST_ROUTINE(0x1E0009, HostBlockNewA, void*(u32 size));
// Same as HostBlockNew, from the shared zone.
HOST_ROUTINE(0x1E000A, HostBlockNewSharedA, void*(u32 size));
// Zero-filled block of count x size bytes, or 0 (also when the product passes 32 bits).
HOST_ROUTINE(0x1E000C, HostBlockNewZeroed, void*(u32 count, u32 size));
// Zero-filled block, or 0. Unlike HostBlockNewZeroed it takes one size.
HOST_ROUTINE(0x1E000D, HostBlockNewZeroedA, void*(u32 size));
// Same as HostBlockNewZeroedA, from the shared zone.
HOST_ROUTINE(0x1E000E, HostBlockNewZeroedSharedA, void*(u32 size));
// Frees a block; 0 does nothing.
HOST_ROUTINE(0x1E0011, HostBlockRelease, void(void* block));
// Same as HostBlockRelease; HostMemoryErrorA then reads 0.
HOST_ROUTINE(0x1E0012, HostBlockReleaseA, void(void* block));
// Shrinks a block in place, the address stays valid. Growing fails with -108.
HOST_ROUTINE(0x1E0014, HostBlockResizeA, void(void* block, u32 newSize));

// ---- Handles, making ----

// Relocatable handle, or 0; often of size 0, to be appended to.
HOST_ROUTINE(0x1E0018, HostHandleNewChecked, Handle(u32 size, MayOmit<Status*> error));
// Same as HostHandleNewChecked without the status.
HOST_ROUTINE(0x1E0019, HostHandleNewA, Handle(u32 size));
// Same as HostHandleNewA, from the shared zone.
HOST_ROUTINE(0x1E001A, HostHandleNewSharedA, Handle(u32 size));
// Zero-filled handle, or 0.
HOST_ROUTINE(0x1E001B, HostHandleNewZeroedChecked, Handle(u32 size, MayOmit<Status*> error));
// Same as HostHandleNewZeroedChecked without the status.
HOST_ROUTINE(0x1E001C, HostHandleNewZeroedA, Handle(u32 size));
// New handle with a copy of the bytes; on failure the variable becomes 0.
HOST_ROUTINE(0x1E001D, HostHandleFromBytes, Status(const void* source, Handle* handle, u32 count));
// Same as HostHandleFromBytes.
HOST_ROUTINE(0x1E001E, HostHandleFromBytesA, Status(const void* source, Handle* handle, u32 count));
// Independent copy, or 0 with its status in HostMemoryErrorA. 0 gives 0, which is no error.
HOST_ROUTINE(0x1E001F, HostHandleDuplicate, Handle(Handle source));
// Same as HostHandleDuplicate, with its status.
HOST_ROUTINE(0x1E0020, HostHandleDuplicateChecked, Handle(Handle source, MayOmit<Status*> error));
// Puts a copy of the variable's handle into the variable; the original stays with its owner. On
// failure the variable becomes 0, so that nobody changes or frees the original by mistake.
HOST_ROUTINE(0x1E0022, HostHandleDuplicateInPlaceA, Status(Handle* handle));

// ---- Handles, size and contents ----

// Byte size of the contents.
HOST_ROUTINE(0x1E0023, HostHandleSize, u32(Handle handle, MayOmit<Status*> error));
// Same as HostHandleSize.
HOST_ROUTINE(0x1E0024, HostHandleSizeA, u32(Handle handle));
// Sets the size and keeps the common part; 0 empties the handle.
HOST_ROUTINE(0x1E0025, HostHandleResize, Status(Handle handle, u32 size));
// Appends a copy of the bytes; records appended one by one lie back to back.
HOST_ROUTINE(0x1E0027, HostHandleAppend, Status(const void* bytes, Handle handle, u32 count));
// Same as HostHandleAppend.
HOST_ROUTINE(0x1E0028, HostHandleAppendA, Status(const void* bytes, Handle handle, u32 count));
// Replaces the first occurrence of the pattern from the offset on; with a null pattern it replaces
// patternLength bytes at the offset (length 0 inserts, a replacement length of 0 deletes). The
// result is the offset behind the replacement, -1 when nothing was replaced. A pattern that is not
// there is no error, a range past the end is -50.
HOST_ROUTINE(0x1E002B, HostHandleReplaceBytes,
             i32(Handle handle, u32 offset, const void* pattern, u32 patternLength,
                 const void* replacement, u32 replacementLength, MayOmit<Status*> status));
// The handle whose contents start at that address, 0 when there is none.
HOST_ROUTINE(0x1E002C, HostHandleFromContentsA, Handle(void* contents));

// ---- Handles, locking and release ----

// The contents stay at their address until unlocked. Locks do not nest.
HOST_ROUTINE(0x1E002D, HostHandleLock, void(Handle handle));
// Same as HostHandleLock.
HOST_ROUTINE(0x1E002E, HostHandleLockA, void(Handle handle));
// Lets the contents move and grow again.
HOST_ROUTINE(0x1E0031, HostHandleUnlock, void(Handle handle));
// The lock, to be given back to HostHandleSetState.
HOST_ROUTINE(0x1E0033, HostHandleGetState, i8(Handle handle));
// Restores what HostHandleGetState answered.
HOST_ROUTINE(0x1E0035, HostHandleSetState, void(Handle handle, i8 state));
// Keeps the contents from being purged; may be repeated.
HOST_ROUTINE(0x1E0037, HostHandleSetResidentA, void(Handle handle));
// Frees a handle, locked or not, also one that a host routine made; 0 does nothing.
HOST_ROUTINE(0x1E0039, HostHandleRelease, void(Handle handle));
// Same as HostHandleRelease.
HOST_ROUTINE(0x1E003A, HostHandleReleaseA, void(Handle handle));

// ---- Temporary memory ----

// Stores a new handle, or leaves the variable as it was when there is no memory; HostMemoryErrorA
// tells which.
HOST_ROUTINE(0x1E003B, HostTempHandleNew, void(u32 size, Handle* handle));
// Same as HostHandleLock, storing its status (0).
HOST_ROUTINE(0x1E003C, HostTempHandleLockA, void(Handle handle, Status* status));
// Same as HostHandleUnlock, storing its status (0).
HOST_ROUTINE(0x1E003D, HostTempHandleUnlockA, void(Handle handle, Status* status));
// Same as HostHandleRelease, storing its status (0).
HOST_ROUTINE(0x1E003E, HostTempHandleReleaseA, void(Handle handle, Status* status));
