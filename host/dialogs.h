#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/routine.h"

// A Dialog is accepted where a Window or a Port is taken.
struct WindowRecord : PortRecord {};
using Window = WindowRecord*;
struct DialogRecord : WindowRecord {};
using Dialog = DialogRecord*;
using Control = struct ControlRecord*;
using Menu = struct MenuRecord*;
using EffectsDialog = struct EffectsDialogRecord*;
struct Event;

// Sees every event first, also updates and idle ones. 1 = handled, and *item is the one hit (0 =
// none).
using DialogFilterProc = Bool8 (*)(Dialog dialog, Event* event, i16* item);
// Draws a user item at updates, with the dialog as the current port.
using UserItemDrawProc = void (*)(Dialog dialog, i16 item);

// The setting 'shee': whose window a dialog belongs to.
struct DialogExtras {  // 12 bytes
  u32 size;
  FourCC kind;  // 'carb'
  Window owner;
};
struct EffectsPicture {  // 8 bytes
  u32 kind;              // 1
  PictureHandle picture;
};

enum ItemKind : i16 {
  kUserItem = 0,
  kButtonItem = 4,
  kCheckBoxItem = 5,
  kRadioButtonItem = 6,
  kControlItem = 7,  // pop-up, slider
  kStaticTextItem = 8,
  kEditTextItem = 16,
  kItemDisabled = 0x80,  // added to any of them
};

// Items count from 1. These two are the default and the cancel item, unless others are set.
constexpr i16 kOkItem = 1, kCancelItem = 2;
constexpr i32 kInFront = -1;       // where a new dialog goes
constexpr i16 kEndOfText = 32767;  // of a selection
constexpr i16 kHiddenItemOffset = 8192;
// An item so far to the right is out of sight on purpose.
constexpr bool IsParked(const Rect& bounds) { return bounds.left > 4000; }

// Resource contents (native order, packed to 2). 'DLOG': Rect bounds, i16 'DITL' id, PString title.
// 'DITL' and 'dito': i16 count, then per item i16 kind, Rect bounds, i16 menuId (pop-ups, else 0),
// i16 value, minimum, maximum (check boxes and radio buttons 0, 1), PString text, padded to even.

// ---- Making and running ----

// What a host may know its dialogs by, whose bits have no names.
enum DialogFlags : u32 {
  kPlainDialog = 0,  // of sound codecs, and those that only tell something
  kOptionsDialog = 7,
  kImageDialog = 15,
  kVideoDialog = 23,  // also of movies and their size
  kSizesDialog = 31,  // of selector 128 of StdC
};

// Makes a dialog, still hidden, from its 'DLOG' and 'DITL' resources; 0 when it cannot. Storage is
// 0, behind is kInFront, flags are DialogFlags.
HOST_ROUTINE(0x2F0001, HostDialogCreateFromResource,
             Dialog(i16 id, void* storage, i32 behind, u32 flags));
// Closes the dialog and frees it with its items; 0 does nothing.
HOST_ROUTINE_GIVEN(0x2F0003, HostDialogDispose, "HostDisposeUIObject", void(Dialog dialog));
// Sets one pointer that travels with the dialog.
HOST_ROUTINE(0x2F0005, HostDialogSetRecord, void(Dialog dialog, void* record));
// That pointer; 0 until set.
HOST_ROUTINE(0x2F0006, HostDialogRecord, void*(Dialog dialog));
// Gives the client's 'shee' record to the host, once the dialog is complete.
HOST_ROUTINE(0x2F0007, HostDialogAttachExtras, void(Dialog dialog, const DialogExtras* extras));
// Takes it back, before the dialog is disposed of.
HOST_ROUTINE(0x2F0008, HostDialogDetachExtras, void(Dialog dialog, const DialogExtras* extras));
// Runs the front dialog until an enabled item is hit. Events go to the filter, if given, then to
// HostDialogDefaultFilter; of the rest a mouse-down hits the item under it, and keys go to the edit
// item with the focus. A hit changes the value of pop-ups and sliders, but not of check boxes and
// radio buttons. An edit item is hit by a click, and by each key that changes its text.
HOST_ROUTINE(0x2F0009, HostDialogRunModal, void(DialogFilterProc filter, i16* item));
// Return and Enter hit the default item, Escape and Command-period the cancel item, unless that is
// dimmed. All else is left: filters may refuse a key afterwards.
HOST_ROUTINE(0x2F000A, HostDialogDefaultFilter,
             Bool8(Dialog dialog, Event* event, i16* item, MayOmit<u32> zero));
// Sets the item that Escape hits.
HOST_ROUTINE(0x2F000C, HostDialogSetCancelItem, Status(Dialog dialog, i16 item));

// ---- Items ----

// A number that no item has changes nothing, and reads as kind 0, handle 0 and an empty rectangle.

// Number of items, with those that were appended.
HOST_ROUTINE(0x2F000D, HostDialogItemCount, i16(Dialog dialog));
// Kind, handle and place of an item. By kind the handle is a Control, the Handle of a text, or a
// UserItemDrawProc. Each out pointer may be 0.
HOST_ROUTINE(0x2F000E, HostDialogGetItem,
             void(Dialog dialog, i16 item, i16* kind, void** handle, Rect* bounds));
// Sets its place, its kItemDisabled and, of a user item, its procedure. A control only moves with
// HostControlMove and HostControlResize.
HOST_ROUTINE(0x2F000F, HostDialogSetItem,
             void(Dialog dialog, i16 item, i16 kind, void* handle, const Rect* bounds));
// The text of a static or edit item.
HOST_ROUTINE(0x2F0010, HostDialogGetItemText, void(void* handle, u8* text));
// Replaces that text.
HOST_ROUTINE(0x2F0011, HostDialogSetItemText, void(void* handle, PString text));
// Gives the edit item the focus and selects a range of its text; 32000 and more = to the end.
HOST_ROUTINE(0x2F0012, HostDialogSelectText, void(Dialog dialog, i16 item, i16 start, i16 end));
// The edit item with the focus; 0 = none.
HOST_ROUTINE(0x2F0013, HostDialogFocusItem, i16(Dialog dialog));
// Moves the item out of sight, kHiddenItemOffset to the right and down.
HOST_ROUTINE(0x2F0014, HostDialogHideItem, void(Dialog dialog, i16 item));
// Moves a hidden item back.
HOST_ROUTINE(0x2F0015, HostDialogShowItem, void(Dialog dialog, i16 item));
// Gives the item another size at the same place.
HOST_ROUTINE(0x2F0016, HostDialogSizeItem, void(Dialog dialog, i16 item, i16 width, i16 height));
// The smallest item under a local point, disabled or not, counted from 0; -1 = none.
HOST_ROUTINE(0x2F0017, HostDialogFindItem, i16(Dialog dialog, Point point));
// Appends the items of a 'DITL' handle, which stays the caller's, at their own coordinates; method
// is 0.
HOST_ROUTINE(0x2F0018, HostDialogAppendItems, void(Dialog dialog, Handle itemList, i16 method));
// Removes the last count items.
HOST_ROUTINE(0x2F0019, HostDialogRemoveItems, void(Dialog dialog, i16 count));
// Draws the frame of a group of items.
HOST_ROUTINE_GIVEN(0x2F001A, HostDialogDrawGroupFrame, "HostDialogUserItemDraw",
                   void(const Rect* frame));
// Asks the user for a colour; true = accepted. Where is 0, and prompt is empty.
HOST_ROUTINE(0x2F001C, HostRuntimePickColor,
             Bool8(Point where, PString prompt, const RGBColour* current, RGBColour* chosen));

// ---- Effects ----

// Each with its value. The last two need no dialog.
enum EffectsCode : i32 {
  kEffectsSetPicture = 6,     // EffectsPicture*
  kEffectsSetTitle = 8,       // PString
  kEffectsSetSecondary = 14,  // AtomContainer of settings
  kEffectsGetSecondary = 15,  // reads them
  kEffectsSetDescribed = 18,  // AtomContainer of settings
  kEffectsGetText = 39,       // Handle*: what describes them, released by the caller; 0 = none
};

// Makes the list of effects, released by the caller, with root atoms 'type' (4 bytes) and 'name'
// (characters alone) of ids 1, 2 and so on. Callers pass 1, 1, 1.
HOST_ROUTINE_GIVEN(0x2F001D, HostEffectsListNew, "HostPreviewSetFlags",
                   Status(AtomContainer* effects, i32 a, i32 b, i32 c));
// Opens the effects dialog, which leaves the choice in settings, as root atom 'what' with id 1.
// Flags are 32.
HOST_ROUTINE_GIVEN(0x2F001E, HostEffectsDialogOpen, "HostPreviewCreate",
                   Status(AtomContainer effects, AtomContainer settings, u32 flags,
                          EffectsDialog* dialog));
// Does what an EffectsCode asks; -50 for other codes.
HOST_ROUTINE_GIVEN(0x2F001F, HostEffectsDialogControl, "HostPreviewControl",
                   Status(EffectsDialog dialog, i32 code, void* value));
// Handles an event; kEffectAccepted or kCancelled ends the dialog.
HOST_ROUTINE_GIVEN(0x2F0020, HostEffectsDialogHandleEvent, "HostPreviewStep",
                   Status(Event* event, EffectsDialog dialog));
// Closes the dialog.
HOST_ROUTINE_GIVEN(0x2F0021, HostEffectsDialogClose, "HostPreviewDispose",
                   void(EffectsDialog dialog));
