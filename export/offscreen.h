#pragma once

#include "host/owned_offscreen.h"

namespace exporting {

// An offscreen whose pixels stay in place. One whose format is a depth, or 'BGRA', is erased.
Status NewErasedOffscreen(FourCC pixelFormat, const Rect& bounds, OwnedOffscreen& world);

}  // namespace exporting
