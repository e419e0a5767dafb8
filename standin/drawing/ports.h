#pragma once

#include <optional>

#include "host/offscreens.h"
#include "standin/drawing/pixel_maps.h"

// Everything that can be drawn into: offscreens and the screen.
struct PortState : OffscreenRecord {
  PixMap* map;  // HostOffscreenPixmap hands out the address of this member
  PixMap pixels;
  PixMapExtension extension;
  void* ownedPixels;
  RGBColour fore, back;
  Point pen;
  i16 textFont, textFace, textMode, textSize;
  Rect clip;
  DrawProcs* procs;
};

inline PortState& PortOf(Port port) {
  return *static_cast<PortState*>(static_cast<OffscreenRecord*>(port));
}
inline const PixMap& MapOf(Port port) { return PortOf(port).pixels; }

// The port that drawing goes to; never null.
Port CurrentPort();
