#pragma once

#include "host/dialogs.h"

struct Event {
  enum Kind : u16 {
    kNone = 0,
    kMouseDown = 1,
    kMouseUp = 2,
    kKeyDown = 3,
    kKeyUp = 4,
    kAutoKey = 5,
    kUpdate = 6,
    kActivate = 8,
  };
  enum Modifier : u16 { kCommand = 0x100, kShift = 0x200, kOption = 0x800, kControl = 0x1000 };

  u16 kind;
  u32 message;  // of keys: the character in the low byte, the key code in the next
  u32 when;     // in ticks
  Point where;  // global
  u16 modifiers;
  Window window;  // of updates and activations
};

constexpr u16 MaskOf(Event::Kind kind) { return static_cast<u16>(1 << kind); }
constexpr u16 kEveryEvent = 0xFFFF;
constexpr u32 kTicksPerSecond = 60;

// Takes the next event; false and kind 0 when there is none.
HOST_ROUTINE(0x350001, HostEventFetch, Bool8(u16 mask, Event* event));
// The same without taking it.
HOST_ROUTINE(0x350002, HostEventPending, Bool8(u16 mask, Event* event));
// Lets the system work between events.
HOST_ROUTINE(0x350003, HostEventIdle, void());
// Ticks since the start; they wrap.
HOST_ROUTINE(0x350004, HostEventTickCount, u32());
// Waits, and answers the tick count afterwards.
HOST_ROUTINE(0x350005, HostDelayTicks, void(u32 ticks, u32* finalTicks));
// 16 bytes with a bit for each key that is held: byte 6 bit 7 Command; byte 7 bit 0 Shift, bit 2
// Option, bit 3 Control.
HOST_ROUTINE(0x350006, HostEventKeyMap, void(u8* map));
// Where the mouse is, in the current port's coordinates.
HOST_ROUTINE(0x350007, HostEventMousePosition, void(Point* point));
// Whether the mouse button is still down.
HOST_ROUTINE(0x350008, HostEventButtonHeld, Bool8());
