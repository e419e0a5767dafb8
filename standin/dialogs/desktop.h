#pragma once

#include "standin/dialogs/dialog_window.h"

// The dialogs that are open, and what they share. While there is one, only waiting moves the clock.

// From the open resource files, hidden and in front; null when it cannot be made.
DialogWindow* OpenDialog(i16 id);
void CloseDialog(Window window);
// Null for what is no open dialog.
inline DialogWindow* DialogOf(Port port) { return ObjectAs<DialogWindow>(port); }

std::vector<DialogWindow*> OpenDialogs();  // from back to front
DialogWindow* FrontDialog();               // shown or not
void BringToFront(DialogWindow& dialog);
// Makes it the dialog that the user works in; tells whether another was that before.
bool Activate(DialogWindow& dialog);

// The item behind a Control or a text's handle.
struct FoundItem {
  DialogWindow* dialog = nullptr;
  i16 number = 0;

  Item* Get() const { return dialog ? dialog->At(number) : nullptr; }
};
FoundItem FindItem(const void* handle);

constexpr i16 kArrowCursor = 0;
inline CursorTemplate shownCursor{kArrowCursor, {}, {}};
