#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/routine.h"

// New offscreens have zero-filled pixels, with rows of a multiple of 16 bytes. Device is 0, and the
// flags change nothing. On a failure *world is 0, with -108, or -50 for an empty rectangle or an
// unknown format.
constexpr u32 kOffscreenForCodecs = 0x1000;  // a flag

// The current port and device; either pointer may be 0.
HOST_ROUTINE(0x2A0001, HostOffscreenGetCurrent, void(Port* port, Device* device));
// Makes a port the target of drawing; device 0 = its own.
HOST_ROUTINE(0x2A0002, HostOffscreenSetCurrent, void(Port port, Device device));
// An offscreen of a depth, with a copy of the colour table or, for 0, the standard one.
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
// An offscreen that suits an image description in size, depth and colours.
HOST_ROUTINE_GIVEN(0x2A0006, HostOffscreenNewForImageDesc, "HostPictureDefaultSettings",
                   Status(Offscreen* world, ImageDescHandle description, u32 flags));
// Frees an offscreen with the pixels that it owns; 0 does nothing. When it is the current port,
// that becomes the main screen.
HOST_ROUTINE(0x2A0007, HostOffscreenRelease, void(Offscreen world));
// The port's pixel map, which stays the port's.
HOST_ROUTINE(0x2A0008, HostOffscreenPixmap, PixMapHandle(Port world));
// Whether the pixels stay in place, until the offscreen is released.
HOST_ROUTINE(0x2A0009, HostPixelsLock, Bool8(PixMapHandle map));
// The first pixel of a map whose pixels are locked.
HOST_ROUTINE(0x2A000A, HostPixmapBaseAddress, void*(PixMapHandle map));
// The bytes from row to row, also where they do not fit the map's own field.
HOST_ROUTINE(0x2A000B, HostPixmapRowBytes, i32(const PixMap* map));
// Gives the map other row bytes.
HOST_ROUTINE_GIVEN(0x2A000C, HostPixmapSetRowBytes, "HostPixmapFrameOp",
                   Status(PixMapHandle map, i32 rowBytes));
// Gives the map a gamma; 0 = none.
HOST_ROUTINE_GIVEN(0x2A000D, HostPixmapSetGamma, "HostPixmapSetOption",
                   Status(PixMapHandle map, Fixed gamma));
