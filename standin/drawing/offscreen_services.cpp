/*
 * Registers the calls that make, release, select and inspect offscreen worlds. The four ways to
 * make one differ only in where format, bounds, colours and pixels come from, and all end in
 * NewOffscreen. The pixel map calls work directly on the record that a handle leads to, so what
 * they change is seen by all who hold the same map.
 */
#include "host/offscreens.h"
#include "standin/drawing/offscreens.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"

void ServeOffscreens(RoutineTable& host) {
  // The depth goes in as a format, which NewOffscreen translates. The device and the flags have no
  // effect.
  host.Serve(HostOffscreenNew,
             [](Offscreen* world, i16 depth, const Rect* bounds, ColourTable table, Device, u32) {
               return NewOffscreen(world, static_cast<FourCC>(depth), *bounds, table, nullptr, 0);
             });
  host.Serve(HostOffscreenNewForFormat,
             [](Offscreen* world, u32 pixelFormat, const Rect* bounds, ColourTable table, Device,
                u32) { return NewOffscreen(world, pixelFormat, *bounds, table, nullptr, 0); });
  host.Serve(HostOffscreenNewFromPixels,
             [](Offscreen* world, u32 pixelFormat, const Rect* bounds, ColourTable table, Device,
                u32, void* pixels, i32 rowBytes) {
               // These pixels stay the caller's: releasing the world does not free them, so they
               // must outlive it.
               return NewOffscreen(world, pixelFormat, *bounds, table, pixels, rowBytes);
             });
  host.Serve(HostOffscreenNewForImageDesc, [](Offscreen* world, ImageDescHandle description, u32) {
    *world = nullptr;
    ColourTable table;
    if (const Status status = GetDescriptionColours(description, &table)) return status;
    const ImageFormatDesc desc = DescriptionOf(description);
    const Rect bounds = RectOfSize(desc.width, desc.height);
    // A depth above 32 is used less 32: 40 gives 8, while 32 itself stays 32.
    const Status status =
        NewOffscreen(world, static_cast<FourCC>(desc.depth > 32 ? desc.depth - 32 : desc.depth),
                     bounds, table, nullptr, 0);
    // NewOffscreen made its own copy of the table, so this one goes whether or not that succeeded.
    heap.ReleaseHandle(table);
    return status;
  });
  host.Serve(HostOffscreenRelease, ReleaseOffscreen);
  // The handle is the address of a field in the port, so it must not be used once the world is
  // released.
  host.Serve(HostOffscreenPixmap,
             [](Port world) -> PixMapHandle { return world ? &PortOf(world).map : nullptr; });
  host.Serve(HostPixelsLock, [](PixMapHandle) { return Bool8{1}; });
  host.Serve(HostPixmapBaseAddress, [](PixMapHandle map) { return map ? (*map)->base : nullptr; });
  host.Serve(HostPixmapRowBytes, [](const PixMap* map) { return RowBytesOf(*map); });
  host.Serve(HostPixmapSetRowBytes, [](PixMapHandle map, i32 rowBytes) -> Status {
    // Only a map with an extension takes a row length above INT16_MAX.
    if (!map || rowBytes < 0 || (rowBytes > INT16_MAX && !(*map)->extension)) return kBadParameter;
    SetRowBytes(*map, rowBytes);
    return kSuccess;
  });
  host.Serve(HostPixmapSetGamma, [](PixMapHandle map, Fixed gamma) -> Status {
    if (!map || !(*map)->extension) return kBadParameter;
    (*map)->extension->gamma = gamma;
    return kSuccess;
  });

  host.Serve(HostOffscreenGetCurrent, [](Port* port, Device* device) {
    // Either pointer may be null if the caller wants just the other value.
    if (port) *port = CurrentPort();
    if (device) *device = CurrentDevice();
  });
  host.Serve(HostOffscreenSetCurrent, [](Port port, Device device) {
    SetCurrentPort(port);
    SetCurrentDevice(device);
  });
}
