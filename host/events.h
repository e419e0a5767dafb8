#pragma once

#include "host/dialogs.h"

struct Event {
  // 0 none, 1 mouse-down, 2 mouse-up, 3 key-down, 4 key-up, 5 auto-key, 6 update, 8 activate
  u16 kind;
  u32 message;    // of keys: the character in the low byte, the key code in the next
  u32 when;       // in ticks
  Point where;    // global
  u16 modifiers;  // 0x100 Command, 0x200 Shift, 0x800 Option, 0x1000 Control
  Window window;  // of updates and activations
};

// A mask has bit 1 << kind. A tick is 1/60 of a second.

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
