#pragma once

#include "host/dialogs.h"

// Shows it.
HOST_ROUTINE(0x330001, HostWindowShow, void(Window window));
// Brings it forward.
HOST_ROUTINE(0x330002, HostWindowSelect, void(Window window));
// Frontmost host window, 0 = none (never -1).
HOST_ROUTINE(0x330003, HostWindowFront, Window());
// Global coordinates; select 0.
HOST_ROUTINE(0x330004, HostWindowMove, void(Window window, i16 left, i16 top, Bool8 select));
// Size of the port rectangle; update 0.
HOST_ROUTINE(0x330005, HostWindowSize, void(Window window, i16 width, i16 height, Bool8 update));
// Asks for a redraw in the current port; callers make the dialog current first.
HOST_ROUTINE(0x330006, HostWindowInvalidateRect, void(const Rect* rect));
// Takes it out of the pending update of the current port.
HOST_ROUTINE(0x330007, HostWindowValidateRect, void(const Rect* rect));
// Begins the redraw of an update event's window: clips to what is pending and clears it.
HOST_ROUTINE(0x330008, HostWindowUpdateStart, void(Window window));
// Ends it and restores the clip; always paired.
HOST_ROUTINE(0x330009, HostWindowUpdateDone, void(Window window));
// Makes a host window for a native dialog (0, 0).
HOST_ROUTINE(0x33000A, HostRuntimeAttachNativeWindow, void(void* nativeWindow, u32 a, u32 b));
// Frees that host window, not the native one.
HOST_ROUTINE(0x33000B, HostRuntimeDetachNativeWindow, void(Window window));
// Host window attached to it, or 0.
HOST_ROUTINE(0x33000C, HostRuntimePortFromNativeWindow, Window(void* nativeWindow));
// Native window behind a host window; 0 for other ports and for 0.
HOST_ROUTINE(0x33000D, HostRuntimeNativeWindowFromPort, void*(Port port));
