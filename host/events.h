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

// The characters of keys that print none.
enum KeyCharacter : char {
  kKeyEnter = 3,
  kKeyBackspace = 8,
  kKeyTab = 9,
  kKeyReturn = 13,
  kKeyEscape = 27,
  kKeyLeft = 28,
  kKeyRight = 29,
  kKeyDelete = 127,
};

constexpr bool IsKeyPress(const Event& event) {
  return event.kind == Event::kKeyDown || event.kind == Event::kAutoKey;
}
constexpr char CharacterOf(const Event& event) { return static_cast<char>(event.message); }

// The bit that each modifier has in the key map, from bit 0 of byte 0 on.
constexpr int kKeyMapSize = 16;
constexpr std::pair<Event::Modifier, int> kModifierKeys[] = {
    {Event::kCommand, 55}, {Event::kShift, 56}, {Event::kOption, 58}, {Event::kControl, 59}};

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
// A bit for each key that is held.
HOST_ROUTINE(0x350006, HostEventKeyMap, void(u8* map));
// Where the mouse is, in the current port's coordinates.
HOST_ROUTINE(0x350007, HostEventMousePosition, void(Point* point));
// Whether the mouse button is still down.
HOST_ROUTINE(0x350008, HostEventButtonHeld, Bool8());
