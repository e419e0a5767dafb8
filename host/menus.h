#pragma once

#include "host/controls.h"
#include "host/dialogs.h"

// Entries count from 1. The text "(-" is a separator. A 'MENU'
// resource is an i16 count, then for each entry u8 enabled and its text.

constexpr char kMenuSeparator[] = "(-";

// A new menu from its 'MENU' resource, released by the caller; 0 when there is none.
HOST_ROUTINE(0x310001, HostMenuGet, Menu(i16 id));
// Puts the menu on the list where pop-ups find it by its id; before is -1.
HOST_ROUTINE(0x310002, HostMenuInsert, void(Menu menu, i16 before));
// Frees the menu, on the list or not; 0 does nothing.
HOST_ROUTINE(0x310005, HostMenuRelease, void(Menu menu));
// Number of entries, with separators.
HOST_ROUTINE(0x310006, HostMenuItemCount, i16(Menu menu));
// Adds an entry at the end. Characters may be marks, such as a ( that dims the entry, so that a
// name goes to HostMenuSetItemText.
HOST_ROUTINE(0x310007, HostMenuAppend, void(Menu menu, PString text));
// Adds an entry after another; 0 = at the top.
HOST_ROUTINE(0x310008, HostMenuInsertItem, void(Menu menu, PString text, i16 after));
// Deletes an entry; those behind it move up.
HOST_ROUTINE(0x310009, HostMenuDeleteItem, void(Menu menu, i16 entry));
// The text of an entry; empty when there is none.
HOST_ROUTINE(0x31000A, HostMenuGetItemText, void(Menu menu, i16 entry, u8* text));
// Sets the text of an entry as it is.
HOST_ROUTINE(0x31000B, HostMenuSetItemText, void(Menu menu, i16 entry, PString text));
// Enables or disables an entry.
HOST_ROUTINE(0x31000C, HostMenuSetItemEnabled, void(Menu menu, i16 entry, Bool8 enabled));
// Whether an entry is enabled.
HOST_ROUTINE(0x31000D, HostMenuItemIsEnabled, Bool8(Menu menu, i16 entry));
// What the menu bar takes from the top of the main screen.
HOST_ROUTINE(0x31000E, HostMenuBarHeight, i16());
