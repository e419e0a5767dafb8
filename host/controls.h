#pragma once

#include "host/dialogs.h"

struct ControlSize {
  i16 height, width;
};
struct ControlFontRecord {
  u16 flags;
  u8 reserved[8];
  i16 /*10*/ style;
  u8 reserved2[12];
};  // 24 bytes on every build; flags 64

// Value; a pop-up's is its chosen entry from 1.
HOST_ROUTINE(0x300001, HostControlGetValue, i16(Control control));
// Sets, limits to minimum and maximum, redraws.
HOST_ROUTINE(0x300002, HostControlSetValue, void(Control control, i16 value));
// Pop-ups: number of entries, or 32000.
HOST_ROUTINE(0x300003, HostControlSetMaximum, void(Control control, i16 maximum));
HOST_ROUTINE(0x300004, HostControlGetMaximum, i16(Control control));
HOST_ROUTINE(0x300005, HostControlGetMinimum, i16(Control control));
// First and last pixel of a slider's track and form; last is above first.
HOST_ROUTINE(0x300006, HostControlSliderTrack, void(Control control, i16* first, i16* last));
// 0 active, 1 pressed, 255 dimmed; a dimmed control cannot be hit.
HOST_ROUTINE(0x300007, HostControlHighlight, void(Control control, i16 part));
// False while dimmed filters and item updates ask it unnamed.
HOST_ROUTINE(0x300008, HostControlIsActive, Bool8(Control control));
// Title, length byte first, at most 255 characters.
HOST_ROUTINE(0x300009, HostControlGetTitle, void(Control control, u8* title));
// Sets and redraws.
HOST_ROUTINE(0x30000A, HostControlSetTitle, void(Control control, PString title));
// Without HostControlSetMenu it is the menu of the item's menuId that is inserted at the time of
// the call, else a copy of that 'MENU' made with the dialog.
HOST_ROUTINE(0x30000B, HostControlGetMenu, Menu(Control control));
// Stores menu and id with a pop-up; 0, 0 clears both; the menu stays the caller's.
HOST_ROUTINE(0x30000C, HostControlSetMenu, void(Control control, Menu menu, i16 menuId));
// Moves it.
HOST_ROUTINE(0x30000D, HostControlMove, void(Control control, i16 left, i16 top));
// Resizes it.
HOST_ROUTINE(0x30000E, HostControlResize, void(Control control, i16 width, i16 height));
// Redraws it.
HOST_ROUTINE(0x30000F, HostControlDraw, void(Control control));
// Redraws the window's controls inside the region, between HostWindowUpdateStart and
// HostWindowUpdateDone.
HOST_ROUTINE(0x300010, HostControlsUpdate, void(Window window, RegionHandle region));
// Active control under a local point, 0 = none.
HOST_ROUTINE(0x300011, HostControlAt, Control(Window window, Point point));
// Follows the mouse until release (action 0); non-zero when the value may have changed, which is
// read afterwards.
HOST_ROUTINE(0x300012, HostControlTrack, i16(Control control, Point point, void* action));
// Part 0, 'font', ControlFontRecord; other tags -50.
HOST_ROUTINE(0x300013, HostControlSetData,
             Status(Control control, i16 part, FourCC tag, u32 size, const void* data));
// 0x200 = message 14 is answered; only buttons, check boxes and radio buttons have it.
HOST_ROUTINE(0x300014, HostControlGetFeatures, Status(Control control, u32* features));
// 14: rewrites the ControlSize with the preferred size; 0 = answered.
HOST_ROUTINE(0x300015, HostControlSendMessage, i32(Control control, i16 message, void* parameter));
