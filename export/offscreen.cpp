/*
 * Makes an offscreen world for codecs, locks its pixels, and erases it if its format allows
 * drawing.
 */
#include "export/offscreen.h"

#include "host/drawing.h"

namespace exporting {

Status NewErasedOffscreen(FourCC pixelFormat, const Rect& bounds, OwnedOffscreen& world) {
  constexpr u32 kLargestDepth = 40;
  if (const Status status = HostOffscreenNewForFormat(world.Out(), pixelFormat, &bounds, nullptr,
                                                      nullptr, kOffscreenForCodecs))
    return status;
  HostPixelsLock(HostOffscreenPixmap(world.Get()));
  // Values above 40 are four-character codes, not depths; of those only 'BGRA' is erased, and
  // others return with their pixels as allocated.
  if (pixelFormat > kLargestDepth && pixelFormat != 'BGRA') return kSuccess;

  Port port = nullptr;
  Device device = nullptr;
  HostOffscreenGetCurrent(&port, &device);
  HostOffscreenSetCurrent(world.Get(), nullptr);
  HostRectErase(&bounds);
  // Puts back the caller's port and device, which drawing had to replace.
  HostOffscreenSetCurrent(port, device);
  return kSuccess;
}

}  // namespace exporting
