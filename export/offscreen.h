#pragma once

#include "host/offscreens.h"
#include "host/owned.h"

namespace exporting {

using OwnedOffscreen = Owned<Offscreen, HostOffscreenRelease>;

// An offscreen whose pixels stay in place. One whose format is a depth, or 'BGRA', is erased.
Status NewErasedOffscreen(FourCC pixelFormat, const Rect& bounds, OwnedOffscreen& world);

}  // namespace exporting
