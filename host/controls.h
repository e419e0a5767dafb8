#pragma once

#include "host/dialogs.h"

struct ControlSize {
  i16 height, width;
};
struct ControlFontRecord {  // 24 bytes on every build
  u16 flags;                // 64
  u8 reserved[8];
  i16 style;  // 10
  u8 reserved2[12];
};

enum ControlState : i16 { kControlActive = 0, kControlPressed = 1, kControlDimmed = 255 };
// Buttons, check boxes and radio buttons have the feature, and answer the message.
enum ControlFeature : u32 { kControlKnowsBestSize = 0x200 };
enum ControlMessage : i16 { kControlGetBestSize = 14 };

// The value; of a pop-up its chosen entry, from 1.
HOST_ROUTINE(0x300001, HostControlGetValue, i16(Control control));
// Sets the value, held between minimum and maximum.
HOST_ROUTINE(0x300002, HostControlSetValue, void(Control control, i16 value));
// Sets the largest value; of a pop-up its number of entries.
HOST_ROUTINE(0x300003, HostControlSetMaximum, void(Control control, i16 maximum));
// The largest value.
HOST_ROUTINE(0x300004, HostControlGetMaximum, i16(Control control));
// First and last pixel of a slider's track, counted from the control's left edge.
HOST_ROUTINE(0x300006, HostControlSliderTrack, void(Control control, i16* first, i16* last));
// Sets the ControlState; a dimmed control cannot be hit.
HOST_ROUTINE(0x300007, HostControlHighlight, void(Control control, i16 part));
// False while the control is dimmed.
HOST_ROUTINE(0x300008, HostControlIsActive, Bool8(Control control));
// The title.
HOST_ROUTINE(0x300009, HostControlGetTitle, void(Control control, u8* title));
// Sets the title.
HOST_ROUTINE(0x30000A, HostControlSetTitle, void(Control control, PString title));
// The menu of a pop-up; 0 = none. Until HostControlSetMenu it is the inserted menu with the item's
// menu id, else a copy of that 'MENU'.
HOST_ROUTINE(0x30000B, HostControlGetMenu, Menu(Control control));
// Gives a pop-up its menu, which stays the caller's, and its id; 0, 0 takes both away.
HOST_ROUTINE(0x30000C, HostControlSetMenu, void(Control control, Menu menu, i16 menuId));
// Moves the control.
HOST_ROUTINE(0x30000D, HostControlMove, void(Control control, i16 left, i16 top));
// Resizes it.
HOST_ROUTINE(0x30000E, HostControlResize, void(Control control, i16 width, i16 height));
// Draws the window's controls inside the region, during an update.
HOST_ROUTINE(0x300010, HostControlsUpdate, void(Window window, RegionHandle region));
// The active control under a local point; 0 = none.
HOST_ROUTINE(0x300011, HostControlAt, Control(Window window, Point point));
// Follows the mouse until it is released; non-zero when the value may have changed. Action is 0.
HOST_ROUTINE(0x300012, HostControlTrack, i16(Control control, Point point, void* action));
// Sets the font of a control: part 0, tag 'font', ControlFontRecord. -50 for other tags.
HOST_ROUTINE(0x300013, HostControlSetData,
             Status(Control control, i16 part, FourCC tag, u32 size, const void* data));
// Its ControlFeature bits.
HOST_ROUTINE(0x300014, HostControlGetFeatures, Status(Control control, u32* features));
// kControlGetBestSize rewrites a ControlSize; 0 = answered.
HOST_ROUTINE(0x300015, HostControlSendMessage, i32(Control control, i16 message, void* parameter));
