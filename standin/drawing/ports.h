#pragma once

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
// So every Port is the address of a PortState, and its kind tells what follows.
struct PortState {
  enum Kind { kBare, kOffscreen, kWindow };  // a bare one is nothing more; dialogs are windows

  PortState(Kind portKind, const Rect& bounds) : kind(portKind), clip(bounds) {
    pixels.bounds = bounds;
  }
  PortState(const PortState&) = delete;
  PortState& operator=(const PortState&) = delete;

  Kind kind;
  PixMap pixels{};
  PixMap* map = &pixels;  // the address of this member is the port's PixMapHandle
  PixMapExtension extension{};
  RGBColour fore{0, 0, 0}, back{0xFFFF, 0xFFFF, 0xFFFF};
  Point pen{};
  i16 textFont = 0, textFace = 0, textMode = 0, textSize = 0;
  Rect clip;
  DrawProcs* procs = nullptr;
};

inline PortState& PortOf(Port port) { return *reinterpret_cast<PortState*>(port); }
inline const PixMap& MapOf(Port port) { return PortOf(port).pixels; }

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

// The status of the last drawing that has no result of its own.
Status DrawError();
void SetDrawError(Status status);

// Fills with the current port's background, unless a picture is being recorded.
void EraseRect(const Rect& rect);
