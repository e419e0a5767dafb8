#pragma once

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

using PropertyListenerProc = void (*)(Instance instance, FourCC propertyClass, FourCC id,
                                      void* refCon);
struct PropertyListenersRecord : KWObjectRecord {};
using PropertyListeners = PropertyListenersRecord*;  // released with KWObjectRelease
using TimeBase = struct TimeBaseRecord*;
using SchedulingObject = struct SchedulingObjectRecord*;

// ---- Capabilities and busy time ----

enum SoundCapability : u32 { kLooksUpCompressedSoundHeaders = 4, kRegistersSoundCompressors = 8 };

// What the host can do; non-zero for an unknown selector. 'appr' 1: extended appearance. 'snd ':
// SoundCapability.
HOST_ROUTINE(0x1D0001, HostCapabilityQuery, Status(FourCC selector, u32* response));
// 1 when another client has already initialised the host.
HOST_ROUTINE(0x1D0059, HostRuntimeIsInitialised, Bool8());
// Gives the host a chance to run during long work; may do nothing.
HOST_ROUTINE_GIVEN(0x1D0003, HostRuntimeIdle, "HostRuntimeRoutine12", void());

// ---- Property listeners ----

// New empty list.
HOST_ROUTINE(0x1D0004, HostPropertyListenersNew,
             Status(i32 zero1, i32 zero2, PropertyListeners* list));
// Registers a listener for one property.
HOST_ROUTINE(0x1D0005, HostPropertyListenersAdd,
             Status(PropertyListeners list, FourCC propertyClass, FourCC id,
                    PropertyListenerProc listener, void* refCon));
// Removes the registration in which all four are equal; -50 when there is none.
HOST_ROUTINE(0x1D0006, HostPropertyListenersRemove,
             Status(PropertyListeners list, FourCC propertyClass, FourCC id,
                    PropertyListenerProc listener, void* refCon));
// 1 when no registration is left.
HOST_ROUTINE(0x1D0007, HostPropertyListenersIsEmpty, Bool8(PropertyListeners list));
// Calls every listener of that property before it returns. Listeners may set properties, add and
// remove listeners.
HOST_ROUTINE(0x1D0008, HostPropertyListenersNotify,
             Status(PropertyListeners list, Instance instance, FourCC propertyClass, FourCC id,
                    i32 zero1, i32 zero2));

// ---- Cursors ----

constexpr i16 kBusyCursor = 4;

// A cursor of the host's, which stays the host's; 0 when it has none.
HOST_ROUTINE(0x1D0009, HostCursorGet, Handle(i16 id));
// Shows a cursor, from HostCursorGet or a 'CURS' resource.
HOST_ROUTINE(0x1D000A, HostCursorSet, void(Handle cursor));
// Shows the arrow again.
HOST_ROUTINE(0x1D000B, HostCursorSetArrow, void());

// ---- Time bases ----

// New time base; 0 on failure.
HOST_ROUTINE(0x1D000C, HostTimeBaseCreate, TimeBase());
// Sets its rate; 0 = stopped.
HOST_ROUTINE(0x1D000D, HostTimeBaseSetRate, void(TimeBase timeBase, Fixed rate));
// Sets its time.
HOST_ROUTINE(0x1D000E, HostTimeBaseSetTime, void(TimeBase timeBase, i32 value, i32 scale));
// Frees the time base; 0 does nothing.
HOST_ROUTINE(0x1D000F, HostTimeBaseDispose, void(TimeBase timeBase));

// ---- Others ----

// Tells the host that the media handler needs no time now.
HOST_ROUTINE_GIVEN(0x1D0011, HostSchedulingSuspend, "HostTimecodeQuery373",
                   void(SchedulingObject object));
// Tells the host that the media handler needs time.
HOST_ROUTINE_GIVEN(0x1D0012, HostSchedulingResume, "HostTimecodeQuery374",
                   void(SchedulingObject object));
