#pragma once

#include "standin/drawing/ports.h"

struct OffscreenPort : OffscreenRecord {
  explicit OffscreenPort(const Rect& bounds) : state(bounds) {}

  PortState state;
  void* ownedPixels = nullptr;
};

// Null for a port of another kind.
OffscreenPort* OffscreenOf(Port port);

// With pixels null it gets pixels of its own; an indexed format gets a copy of the table or, for
// null, the standard one.
Status NewOffscreen(Offscreen* world, FourCC format, const Rect& bounds, ColourTable table,
                    void* pixels, i32 rowBytes);
void ReleaseOffscreen(Offscreen world);
