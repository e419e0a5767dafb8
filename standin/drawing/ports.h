#pragma once

#include <functional>

#include "host/drawing.h"
#include "standin/drawing/pixel_maps.h"

constexpr Rect kScreenBounds{0, 0, 768, 1024};

// What everything has that can be drawn into. The record of each kind of port derives from the
// empty one that host/ declares, has no virtual function, and has this as its first member:
//
//   struct OffscreenPort : OffscreenRecord {
//     PortState state;
//     ...
//
// So every Port is the address of a PortState; ObjectAs tells what follows.
struct PortState {
  explicit PortState(const Rect& bounds) : clip(bounds) { pixels.bounds = bounds; }
  PortState(const PortState&) = delete;
  PortState& operator=(const PortState&) = delete;

  PixMap pixels{};
  PixMap* map = &pixels;  // the address of this member is the port's PixMapHandle
  PixMapExtension extension{};
  RGBColour fore{0, 0, 0}, back{0xFFFF, 0xFFFF, 0xFFFF};
  Point pen{};
  i16 textFont = 0, textFace = 0, textMode = 0, textSize = 0;
  Region clip;
  DrawProcs* procs = nullptr;
  Point origin{};                                       // where its point (0, 0) lies on the screen
  std::function<void(const struct TextBlock&)> onText;  // is told what clients write into it
};

inline PortState& PortOf(Port port) { return *reinterpret_cast<PortState*>(port); }
inline const PixMap& MapOf(Port port) { return PortOf(port).pixels; }

inline Point ToLocal(const PortState& port, Point global) {
  return {Saturate<i16>(global.v - port.origin.v), Saturate<i16>(global.h - port.origin.h)};
}
inline Point ToGlobal(const PortState& port, Point local) {
  return {Saturate<i16>(local.v + port.origin.v), Saturate<i16>(local.h + port.origin.h)};
}

// The port that drawing goes to; never null. Setting null makes it the screen.
Port CurrentPort();
void SetCurrentPort(Port port);
// A port without pixels: what is drawn there only reaches its drawing procedures.
Port ScratchPort();

Device MainDevice();
Device CurrentDevice();
void SetCurrentDevice(Device device);  // null = the main one

void SaveDrawState(DrawState* state);
void RestoreDrawState(DrawState* state);

// What a client may draw of a map: what lies in the mask, if there is one, and of the current
// port's own map what lies in its clip.
Region OpenPartOf(const PixMap& map, RegionHandle mask);

// The status of the last drawing that has no result of its own.
Status DrawError();
void SetDrawError(Status status);
