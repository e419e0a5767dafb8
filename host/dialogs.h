#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/routine.h"

struct WindowRecord : PortRecord {};
using Window = WindowRecord*;  // a Dialog is accepted where a Window or Port is taken
struct DialogRecord : WindowRecord {};
using Dialog = DialogRecord*;
using Control = struct ControlRecord*;
using Menu = struct MenuRecord*;
using EffectsDialog = struct EffectsDialogRecord*;
struct Event;
using DialogFilterProc = Bool8 (*)(Dialog dialog, Event* event,
                                   i16* item);  // sees every event first, updates and idle ones
                                                // too; 1 = handled, and *item (0 = none) is the hit
using UserItemDrawProc = void (*)(
    Dialog dialog, i16 item);  // draws a user item at updates, with the dialog as current port
struct DialogExtras {
  u32 size;
  FourCC kind;
  Window owner;
};  // 12 bytes; 'shee', kind 'carb'.
struct EffectsPicture {
  u32 kind;
  PictureHandle picture;
};  // 8 bytes; kind 1

// Item kinds: 0 user item, 4 button, 5 check box, 6 radio button, 7 other control (pop-up, slider),
// 8 static text, 16 edit text; + 0x80 = disabled. Items count from 1.

// Resource contents (native order, packed to 2). 'DLOG': Rect bounds, i16 'DITL' id, PString title.
// 'DITL' and 'dito': i16 count, then per item i16 kind, Rect bounds, i16 menuId (pop-ups, else 0),
// i16 value, minimum, maximum (check boxes and radio buttons 0, 1), PString text, padded to even.

// ---- Making and running ----

// Builds a hidden dialog from 'DLOG' and 'DITL' of the resource chain; storage 0, behind -1 = in
// front; flags (7, 15, 23, 31) ignored; 0 when it cannot (the caller's own error).
HOST_ROUTINE(0x2F0001, HostDialogCreateFromResource,
             Dialog(i16 id, void* storage, i32 behind, u32 flags));
// Same as HostDialogCreateFromResource with flags 0.
HOST_ROUTINE(0x2F0002, HostDialogNewFromResource, Dialog(i16 id, void* storage, i32 behind));
// Closes the dialog and frees it with its items; 0 is accepted.
HOST_ROUTINE(0x2F0003, HostDisposeUIObject, void(Dialog dialog));
// Same as HostDisposeUIObject.
HOST_ROUTINE(0x2F0004, HostDialogDestroy, void(Dialog dialog));
// One pointer that travels with the dialog; callers save and restore it around nested dialogs.
HOST_ROUTINE(0x2F0005, HostDialogSetRecord, void(Dialog dialog, void* record));
// That pointer, 0 when never set.
HOST_ROUTINE(0x2F0006, HostDialogRecord, void*(Dialog dialog));
// Gives the client's 'shee' record to the host once the dialog is complete.
HOST_ROUTINE(0x2F0007, HostDialogAttachExtras, void(Dialog dialog, const DialogExtras* extras));
// Undoes it before the dialog is disposed.
HOST_ROUTINE(0x2F0008, HostDialogDetachExtras, void(Dialog dialog, const DialogExtras* extras));
// Runs the front dialog until an enabled item is hit; filter may be 0. What the filter leaves goes
// to HostDialogDefaultFilter; after that a mouse-down hits the item under it, and keys go to the
// edit item with the focus. A hit changes the value of pop-ups and sliders only; check boxes and
// radio buttons are the caller's. With both empty it offers the filter one idle event and answers
// 2, at the dialog's next call 1, and so on in turn, so that no loop hangs.
HOST_ROUTINE(0x2F0009, HostDialogRunModal, void(DialogFilterProc filter, i16* item));
// Return and Enter hit the default item (1 unless set), Escape and Command-period the cancel item
// (2 unless set), unless that is dimmed.
HOST_ROUTINE(0x2F000A, HostDialogDefaultFilter,
             Bool8(Dialog dialog, Event* event, i16* item, MayOmit<u32> zero));
// Default button.
HOST_ROUTINE(0x2F000B, HostDialogSetDefaultItem, Status(Dialog dialog, i16 item));
// Cancel button.
HOST_ROUTINE(0x2F000C, HostDialogSetCancelItem, Status(Dialog dialog, i16 item));

// Items (a number outside 1 to the count changes nothing and reads as kind 0, handle 0, empty
// rectangle).

// Appended items included.
HOST_ROUTINE(0x2F000D, HostDialogItemCount, i16(Dialog dialog));
// Each out pointer may be 0.
HOST_ROUTINE(0x2F000E, HostDialogGetItem,
             void(Dialog dialog, i16 item, i16* kind, void** handle, Rect* bounds));
// Stores all three back; a control keeps its place until HostControlMove and HostControlResize.
HOST_ROUTINE(0x2F000F, HostDialogSetItem,
             void(Dialog dialog, i16 item, i16 kind, void* handle, const Rect* bounds));
// Text of a static or edit item, length byte first, at most 255 characters.
HOST_ROUTINE(0x2F0010, HostDialogGetItemText, void(void* handle, u8* text));
// Replaces it.
HOST_ROUTINE(0x2F0011, HostDialogSetItemText, void(void* handle, PString text));
// Gives the edit item the focus and selects the range; 32000 or 32767 = to the end.
HOST_ROUTINE(0x2F0012, HostDialogSelectText, void(Dialog dialog, i16 item, i16 start, i16 end));
HOST_ROUTINE(0x2F0013, HostDialogFocusItem, i16(Dialog dialog));
// Moves the item 8192 right and down (a control too) unless its left edge is already above 4000.
HOST_ROUTINE(0x2F0014, HostDialogHideItem, void(Dialog dialog, i16 item));
// The way back, only when the left edge is above 4000.
HOST_ROUTINE(0x2F0015, HostDialogShowItem, void(Dialog dialog, i16 item));
// New size, same corner; a control too.
HOST_ROUTINE(0x2F0016, HostDialogSizeItem, void(Dialog dialog, i16 item, i16 width, i16 height));
// Item under a local point, counted from 0; -1 = none (callers add 1).
HOST_ROUTINE(0x2F0017, HostDialogFindItem, i16(Dialog dialog, Point point));
// Appends the items of a 'DITL' handle at their own coordinates (method 0); they get the next
// numbers, and the handle stays the caller's.
HOST_ROUTINE(0x2F0018, HostDialogAppendItems, void(Dialog dialog, Handle itemList, i16 method));
// Removes the last count items.
HOST_ROUTINE(0x2F0019, HostDialogRemoveItems, void(Dialog dialog, i16 count));
// Standard group frame in the current port and clip.
HOST_ROUTINE(0x2F001A, HostDialogUserItemDraw, void(const Rect* frame));
// Same as HostDialogUserItemDraw.
HOST_ROUTINE(0x2F001B, HostQuery237, void(const Rect* frame));
// Colour chooser (where 0, empty prompt); true = accepted.
HOST_ROUTINE(0x2F001C, HostRuntimePickColor,
             Bool8(Point where, PString prompt, const RGBColour* current, RGBColour* chosen));

// Its dialog ends at the first step with -128 and changes nothing).

// Makes the list of effects (1, 1, 1), owned by the caller: root atoms 'type' (4 bytes, big-endian
// like every atom) and 'name' (characters without a length byte), ids 1, 2,...
HOST_ROUTINE(0x2F001D, HostPreviewSetFlags, Status(AtomContainer* effects, i32 a, i32 b, i32 c));
// Opens the effects dialog (flags 32), which leaves its choice in settings: root atom 'what' id 1,
// 4 bytes, big-endian.
HOST_ROUTINE(0x2F001E, HostPreviewCreate,
             Status(AtomContainer effects, AtomContainer settings, u32 flags,
                    EffectsDialog* dialog));
// 6 test picture (EffectsPicture*), 8 title (PString), 14 and 15 secondary settings in and out
// (AtomContainer, filled in place for 15); with dialog 0: 18 settings to describe (AtomContainer),
// 39 their text (Handle*, owned by the caller, 0 = none). Unknown code: -50.
HOST_ROUTINE(0x2F001F, HostPreviewControl, Status(EffectsDialog dialog, i32 code, void* value));
// Handles an event; -8986 (accepted) or -128 (cancelled) ends the caller's loop.
HOST_ROUTINE(0x2F0020, HostPreviewStep, Status(Event* event, EffectsDialog dialog));
// Closes it.
HOST_ROUTINE(0x2F0021, HostPreviewDispose, void(EffectsDialog dialog));
