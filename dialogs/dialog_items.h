#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/menus.h"

// The items of a dialog by their numbers. A number that no item has reads as empty and changes
// nothing; so does an item of a kind that has not what is asked for.

i16 GetDialogItemKind(Dialog dialog, i16 item);  // without kItemDisabled
void* GetDialogItemHandle(Dialog dialog, i16 item);
Control GetDialogControl(Dialog dialog, i16 item);  // null for texts, fields and user items
void SetDialogItemProc(Dialog dialog, i16 item, UserItemDrawProc procedure);

// ---- Places ----

Rect GetDialogItemRect(Dialog dialog, i16 item);
void SetDialogItemRect(Dialog dialog, i16 item, const Rect& rect);  // a control moves along
void MoveDialogItem(Dialog dialog, i16 item, i32 right, i32 down);
// To the width of its text in the current port's font, and a margin.
void WidenItemToText(Dialog dialog, i16 item, i32 margin = 0);
// With the extended appearance, cuts a text or a control to the room that it needs, so that the
// line of its group's frame comes close.
void FitGroupTitle(Dialog dialog, i16 item);

// A hidden item lies kHiddenItemOffset to the right and down.
void HideDialogItem(Dialog dialog, i16 item);
void ShowDialogItem(Dialog dialog, i16 item);
bool IsDialogItemHidden(Dialog dialog, i16 item);

// ---- Contents ----

// Of controls the title.
std::string GetDialogItemText(Dialog dialog, i16 item);
void SetDialogItemText(Dialog dialog, i16 item, std::string_view text);
void SelectWholeField(Dialog dialog, i16 item);

i16 GetDialogItemValue(Dialog dialog, i16 item);
void SetDialogItemValue(Dialog dialog, i16 item, i16 value);

// Of a pop-up. Setting them also sets its maximum.
std::vector<std::string> GetPopupEntries(Dialog dialog, i16 item);
void SetPopupEntries(Dialog dialog, i16 item, const std::vector<std::string>& entries);
// Both count from 1.
void DimPopupEntries(Dialog dialog, i16 item, const std::vector<int>& dimmed);
void RemovePopupEntry(Dialog dialog, i16 item, i16 entry);

// ---- Dimming and drawing ----

// Controls by their highlight, fields and user items by their kind; static texts stay as they are.
// A user item is not drawn again by this.
void EnableDialogItem(Dialog dialog, i16 item, bool enable);
void SetItemEnabledByKind(Dialog dialog, i16 item, bool enable);
bool IsDialogItemEnabled(Dialog dialog, i16 item);

void InvalidateDialogItem(Dialog dialog, i16 item);
// Into a user item, dimmed while that is disabled.
void DrawItemLabel(Dialog dialog, i16 item, std::string_view text);
// The same for several lines in the small font, with a frame around them.
void DrawSummaryPane(Dialog dialog, i16 item, std::string_view text);
// The frame of a group, whose line leaves out the title item.
void DrawGroupFrame(Dialog dialog, const Rect& frame, i16 titleItem);
