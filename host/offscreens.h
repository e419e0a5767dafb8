#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/routine.h"

// New offscreens have bounds as given and zero-filled pixels; rows are multiples of 16 bytes. Flags
// 0, 4, 0x1000 and 0x2000 occur; they change nothing. A failure sets *world to 0 and answers -108,
// or -50 for an empty rectangle or an unknown format.

// Current port or offscreen and device; either pointer may be 0.
HOST_ROUTINE(0x2A0001, HostOffscreenGetCurrent, void(Port* port, Device* device));
// Makes a port or offscreen the target of drawing; device 0 = its own.
HOST_ROUTINE(0x2A0002, HostOffscreenSetCurrent, void(Port port, Device device));
// Offscreen of a depth; table 0 = the standard one, a given table is copied; device 0. Callers
// expect failures and retry smaller.
HOST_ROUTINE(0x2A0003, HostOffscreenNew,
             Status(Offscreen* world, i16 depth, const Rect* bounds, ColourTable table,
                    Device device, u32 flags));
// The same for a pixel format: a depth (8, 32) or a FourCC ('BGRA').
HOST_ROUTINE(0x2A0004, HostOffscreenNewForFormat,
             Status(Offscreen* world, u32 pixelFormat, const Rect* bounds, ColourTable table,
                    Device device, u32 flags));
// Offscreen around the caller's pixels, which are neither copied nor freed.
HOST_ROUTINE(0x2A0005, HostOffscreenNewFromPixels,
             Status(Offscreen* world, u32 pixelFormat, const Rect* bounds, ColourTable table,
                    Device device, u32 flags, void* pixels, i32 rowBytes));
// Offscreen that suits an image description: its width, height, depth and colour table. The name
// does not fit the use.
HOST_ROUTINE(0x2A0006, HostPictureDefaultSettings,
             Status(Offscreen* world, ImageDescHandle description, u32 flags));
// Frees it with the pixels it owns; 0 allowed. a current offscreen that is released makes the main
// screen's port current.
HOST_ROUTINE(0x2A0007, HostOffscreenRelease, void(Offscreen world));
// Its pixel map, which stays the world's.
HOST_ROUTINE(0x2A0008, HostOffscreenPixmap, PixMapHandle(Port world));
// True when the pixels stay in place until the release; nothing unlocks them. Always true.
HOST_ROUTINE(0x2A0009, HostPixelsLock, Bool8(PixMapHandle map));
// First pixel of locked pixels.
HOST_ROUTINE(0x2A000A, HostPixmapBaseAddress, void*(PixMapHandle map));
// True row bytes, also above the 16-bit field. Bits 0 to 14 of the field, else the extension's
// value.
HOST_ROUTINE(0x2A000B, HostPixmapRowBytes, i32(const PixMap* map));
// Gives the map those row bytes; above 32767 in the extension.
HOST_ROUTINE(0x2A000C, HostPixmapFrameOp, Status(PixMapHandle map, i32 rowBytes));
// Stores the map's gamma; 0 = none.
HOST_ROUTINE(0x2A000D, HostPixmapSetOption, Status(PixMapHandle map, Fixed gamma));
