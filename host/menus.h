#pragma once

#include "host/controls.h"
#include "host/dialogs.h"

// Entries count from 1. A menu text "(-" is a separator; other menu codes are taken literally.
// 'MENU' resource (native order, packed to 2): i16 count, then per entry u8 enabled, PString text.
// A Menu belongs to whoever got it.

// New menu from the 'MENU' resource of the resource chain, 0 when absent; it keeps its id.
HOST_ROUTINE(0x310001, HostMenuGet, Menu(i16 id));
// Puts it on the menu list, where pop-ups find it by id (before -1).
HOST_ROUTINE(0x310002, HostMenuInsert, void(Menu menu, i16 before));
// Inserted menu of that id, or 0.
HOST_ROUTINE(0x310003, HostMenuFind, Menu(i16 id));
// Takes it off the list; the menu, not its id.
HOST_ROUTINE(0x310004, HostMenuRemove, void(Menu menu));
// Frees it, taking it off the list when still there; 0 is accepted.
HOST_ROUTINE(0x310005, HostMenuRelease, void(Menu menu));
// Entries, separators included.
HOST_ROUTINE(0x310006, HostMenuItemCount, i16(Menu menu));
// Adds an entry at the end.
HOST_ROUTINE(0x310007, HostMenuAppend, void(Menu menu, PString text));
// Adds an entry after another; 0 = at the top.
HOST_ROUTINE(0x310008, HostMenuInsertItem, void(Menu menu, PString text, i16 after));
// Deletes it; the following move up.
HOST_ROUTINE(0x310009, HostMenuDeleteItem, void(Menu menu, i16 entry));
// Literal text, length byte first; empty for no such entry.
HOST_ROUTINE(0x31000A, HostMenuGetItemText, void(Menu menu, i16 entry, u8* text));
// Sets it literally.
HOST_ROUTINE(0x31000B, HostMenuSetItemText, void(Menu menu, i16 entry, PString text));
HOST_ROUTINE(0x31000C, HostMenuSetItemEnabled, void(Menu menu, i16 entry, Bool8 enabled));
HOST_ROUTINE(0x31000D, HostMenuItemIsEnabled, Bool8(Menu menu, i16 entry));
// Height taken off the main screen's top when centring; 0.
HOST_ROUTINE(0x31000E, HostMenuBarHeight, i16());
