#pragma once

#include "host/dialogs.h"

// Shows the window.
HOST_ROUTINE(0x330001, HostWindowShow, void(Window window));
// Brings it to the front.
HOST_ROUTINE(0x330002, HostWindowSelect, void(Window window));
// The frontmost window; 0 = none.
HOST_ROUTINE(0x330003, HostWindowFront, Window());
// Moves the window, in global coordinates; select is 0.
HOST_ROUTINE(0x330004, HostWindowMove, void(Window window, i16 left, i16 top, Bool8 select));
// Resizes the window; update is 0.
HOST_ROUTINE(0x330005, HostWindowSize, void(Window window, i16 width, i16 height, Bool8 update));
// Asks for the rectangle of the current port to be drawn again.
HOST_ROUTINE(0x330006, HostWindowInvalidateRect, void(const Rect* rect));
// Takes that back.
HOST_ROUTINE(0x330007, HostWindowValidateRect, void(const Rect* rect));
// Begins to draw what an update event asks for, and clips to it.
HOST_ROUTINE(0x330008, HostWindowUpdateStart, void(Window window));
// Ends that and restores the clip.
HOST_ROUTINE(0x330009, HostWindowUpdateDone, void(Window window));
// Makes a host window for a native dialog; both numbers are 0.
HOST_ROUTINE(0x33000A, HostRuntimeAttachNativeWindow, void(void* nativeWindow, u32 a, u32 b));
// Frees that host window, not the native one.
HOST_ROUTINE(0x33000B, HostRuntimeDetachNativeWindow, void(Window window));
// The host window of a native one; 0 = none.
HOST_ROUTINE(0x33000C, HostRuntimePortFromNativeWindow, Window(void* nativeWindow));
// The native window behind a host window; 0 for other ports.
HOST_ROUTINE(0x33000D, HostRuntimeNativeWindowFromPort, void*(Port port));
