/*
 * Reads, changes and draws the items of a dialog, which callers name by number. The host gives and
 * takes an item's kind, handle and rectangle together, so a setter fetches all three, changes one
 * and stores them again. What the handle means depends on the kind: a control, a text or a drawing
 * procedure. The functions therefore ask for the control or text handle first and get null where
 * the kind does not fit. Items are hidden by moving them far away as well as by the host's own
 * call.
 */
#include "dialogs/dialog_items.h"

#include <algorithm>

#include "dialogs/drawing_in.h"
#include "host/length_prefixed.h"
#include "host/rectangles.h"
#include "host/runtime_services.h"
#include "host/text.h"
#include "host/windows.h"

namespace {

// An item as the host holds it. Changes stay in this copy until Store.
struct StoredItem {
  StoredItem(Dialog dialog, i16 item) { HostDialogGetItem(dialog, item, &kind, &handle, &bounds); }
  void Store(Dialog dialog, i16 item) const {
    HostDialogSetItem(dialog, item, kind, handle, &bounds);
  }

  // These defaults are set before the constructor's body runs, so they remain wherever the host
  // fills nothing in.
  i16 kind = 0;
  void* handle = nullptr;
  Rect bounds{};
};

// A text in the form that the host's calls take. Without an argument it is empty, and stays so if
// no call writes to it.
struct TextField {
  explicit TextField(std::string_view text = {}) { StoreText(text, bytes); }
  u8 bytes[kTextFieldSize];
};

// Null for items that are neither static texts nor fields.
void* TextHandle(Dialog dialog, i16 item) {
  const i16 kind = GetDialogItemKind(dialog, item);
  return kind == kStaticTextItem || kind == kEditTextItem ? GetDialogItemHandle(dialog, item)
                                                          : nullptr;
}

bool HasExtendedAppearance() {
  u32 appearance = 0;
  return HostCapabilityQuery('appr', &appearance) == kSuccess && (appearance & 1);
}

void SizeItemAsControlWants(Dialog dialog, i16 item, Control control) {
  u32 features = 0;
  HostControlGetFeatures(control, &features);
  if (!(features & kControlKnowsBestSize)) return;
  const Rect rect = GetDialogItemRect(dialog, item);
  // The height comes first here but second in the call that sizes the item. The present size goes
  // in, for a control that leaves it unchanged.
  ControlSize size{Saturate<i16>(HeightOf(rect)), Saturate<i16>(WidthOf(rect))};
  HostControlSendMessage(control, kControlGetBestSize, &size);
  HostDialogSizeItem(dialog, item, size.width, size.height);
}

void DrawTextOfItem(Dialog dialog, i16 item, std::string_view text, const Rect& box) {
  HostTextSetMode(IsDialogItemEnabled(dialog, item) ? kTextNormal : kTextDimmed);
  HostTextDrawInBox(text.data(), static_cast<i32>(text.size()), &box, kJustifyLeft);
}

}  // namespace

i16 GetDialogItemKind(Dialog dialog, i16 item) {
  // Without the mask, a disabled item would match none of the kinds that callers compare with.
  return StoredItem(dialog, item).kind & ~kItemDisabled;
}

void* GetDialogItemHandle(Dialog dialog, i16 item) { return StoredItem(dialog, item).handle; }

Control GetDialogControl(Dialog dialog, i16 item) {
  const i16 kind = GetDialogItemKind(dialog, item);
  // Outside this range the handle is something else and must not be cast to a control.
  if (kind < kButtonItem || kind > kControlItem) return nullptr;
  return static_cast<Control>(GetDialogItemHandle(dialog, item));
}

void SetDialogItemProc(Dialog dialog, i16 item, UserItemDrawProc procedure) {
  StoredItem stored(dialog, item);
  // Items with a drawing procedure keep it where others have their handle.
  stored.handle = reinterpret_cast<void*>(procedure);
  stored.Store(dialog, item);
}

Rect GetDialogItemRect(Dialog dialog, i16 item) { return StoredItem(dialog, item).bounds; }

void SetDialogItemRect(Dialog dialog, i16 item, const Rect& rect) {
  StoredItem stored(dialog, item);
  stored.bounds = rect;
  stored.Store(dialog, item);
  // A control has a rectangle of its own, which the stored one does not move.
  if (const Control control = GetDialogControl(dialog, item)) {
    HostControlMove(control, rect.left, rect.top);
    HostControlResize(control, Saturate<i16>(WidthOf(rect)), Saturate<i16>(HeightOf(rect)));
  }
}

void MoveDialogItem(Dialog dialog, i16 item, i32 right, i32 down) {
  SetDialogItemRect(dialog, item, Moved(GetDialogItemRect(dialog, item), right, down));
}

void WidenItemToText(Dialog dialog, i16 item, i32 margin) {
  Rect rect = GetDialogItemRect(dialog, item);
  const i16 width = HostTextStringWidth(TextField(GetDialogItemText(dialog, item)).bytes);
  // A left edge of 10, a text 50 wide and a margin of 2 give a right edge of 62; the left edge
  // stays.
  rect.right = Saturate<i16>(rect.left + width + margin);
  SetDialogItemRect(dialog, item, rect);
}

void FitGroupTitle(Dialog dialog, i16 item) {
  if (!HasExtendedAppearance()) return;
  if (const Control control = GetDialogControl(dialog, item))
    SizeItemAsControlWants(dialog, item, control);
  else
    WidenItemToText(dialog, item, 2);
}

void HideDialogItem(Dialog dialog, i16 item) {
  // The test keeps a second call from moving the item twice, after which showing it once would not
  // bring it back. ShowDialogItem has the opposite test for the same reason.
  if (GetDialogItemRect(dialog, item).left < kHiddenItemOffset)
    MoveDialogItem(dialog, item, kHiddenItemOffset, kHiddenItemOffset);
  HostDialogHideItem(dialog, item);
}

void ShowDialogItem(Dialog dialog, i16 item) {
  if (GetDialogItemRect(dialog, item).left >= kHiddenItemOffset)
    MoveDialogItem(dialog, item, -kHiddenItemOffset, -kHiddenItemOffset);
  HostDialogShowItem(dialog, item);
}

bool IsDialogItemHidden(Dialog dialog, i16 item) {
  return IsParked(GetDialogItemRect(dialog, item));
}

std::string GetDialogItemText(Dialog dialog, i16 item) {
  // Stays empty for an item that is neither a control nor a text.
  TextField text;
  if (const Control control = GetDialogControl(dialog, item))
    HostControlGetTitle(control, text.bytes);
  if (void* handle = TextHandle(dialog, item)) HostDialogGetItemText(handle, text.bytes);
  return std::string(TextOf(text.bytes));
}

void SetDialogItemText(Dialog dialog, i16 item, std::string_view text) {
  if (const Control control = GetDialogControl(dialog, item))
    HostControlSetTitle(control, TextField(text).bytes);
  if (void* handle = TextHandle(dialog, item)) HostDialogSetItemText(handle, TextField(text).bytes);
}

void SelectWholeField(Dialog dialog, i16 item) {
  HostDialogSelectText(dialog, item, 0, kEndOfText);
}

i16 GetDialogItemValue(Dialog dialog, i16 item) {
  return HostControlGetValue(GetDialogControl(dialog, item));
}

void SetDialogItemValue(Dialog dialog, i16 item, i16 value) {
  HostControlSetValue(GetDialogControl(dialog, item), value);
}

std::vector<std::string> GetPopupEntries(Dialog dialog, i16 item) {
  const Menu menu = HostControlGetMenu(GetDialogControl(dialog, item));
  std::vector<std::string> entries(HostMenuItemCount(menu));
  for (i16 entry = 0; entry < std::ssize(entries); ++entry) {
    TextField text;
    // The menu counts its entries from 1, the vector from 0.
    HostMenuGetItemText(menu, entry + 1, text.bytes);
    entries[entry] = TextOf(text.bytes);
  }
  return entries;
}

void SetPopupEntries(Dialog dialog, i16 item, const std::vector<std::string>& entries) {
  const Control popup = GetDialogControl(dialog, item);
  const Menu menu = HostControlGetMenu(popup);
  if (!menu) return;
  // From the last to the first, so that no deletion changes the number of an entry still to go.
  for (i16 entry = HostMenuItemCount(menu); entry > 0; --entry) HostMenuDeleteItem(menu, entry);
  for (const std::string& entry : entries) {
    // The host may take some characters of a text that it appends for marks.
    const bool isName = entry != kMenuSeparator;
    // A name is appended as a harmless letter and then set as plain text on the entry just added.
    // The separator goes in directly, because there the host is meant to take it for a mark.
    HostMenuAppend(menu, TextField(isName ? "a" : entry).bytes);
    if (isName) HostMenuSetItemText(menu, HostMenuItemCount(menu), TextField(entry).bytes);
  }
  // The control's values are entry numbers, so its maximum follows the count.
  HostControlSetMaximum(popup, HostMenuItemCount(menu));
}

// Entries count from 1, and those not listed are enabled again: with three entries and {2}, the
// first and third become active. Numbers beyond the menu have no effect.
void DimPopupEntries(Dialog dialog, i16 item, const std::vector<int>& dimmed) {
  const Menu menu = HostControlGetMenu(GetDialogControl(dialog, item));
  for (i16 entry = HostMenuItemCount(menu); entry > 0; --entry)
    HostMenuSetItemEnabled(menu, entry, std::ranges::count(dimmed, entry) == 0);
}

// The entries behind it move up by one, so numbers that a caller keeps for them are out of date
// afterwards.
void RemovePopupEntry(Dialog dialog, i16 item, i16 entry) {
  const Control popup = GetDialogControl(dialog, item);
  const Menu menu = HostControlGetMenu(popup);
  HostMenuDeleteItem(menu, entry);
  HostControlSetMaximum(popup, HostMenuItemCount(menu));
}

// Controls show their state themselves. For other kinds the state is a bit of the item, except for
// static texts, which are left alone.
void EnableDialogItem(Dialog dialog, i16 item, bool enable) {
  if (const Control control = GetDialogControl(dialog, item))
    HostControlHighlight(control, enable ? kControlActive : kControlDimmed);
  else if (GetDialogItemKind(dialog, item) != kStaticTextItem)
    SetItemEnabledByKind(dialog, item, enable);
}

void SetItemEnabledByKind(Dialog dialog, i16 item, bool enable) {
  StoredItem stored(dialog, item);
  stored.kind = enable ? stored.kind & ~kItemDisabled : stored.kind | kItemDisabled;
  stored.Store(dialog, item);
}

// Both places have to agree, since EnableDialogItem sets the control's state and
// SetItemEnabledByKind the bit in the kind.
bool IsDialogItemEnabled(Dialog dialog, i16 item) {
  const Control control = GetDialogControl(dialog, item);
  return !(StoredItem(dialog, item).kind & kItemDisabled) &&
         (!control || HostControlIsActive(control));
}

void InvalidateDialogItem(Dialog dialog, i16 item) {
  const Port before = HostPortGetCurrent();
  const Rect rect = GetDialogItemRect(dialog, item);
  // The call below takes no window and works on the current port, so the dialog has to be current;
  // the caller's port is put back afterwards.
  HostPortSetCurrent(dialog);
  HostWindowInvalidateRect(&rect);
  HostPortSetCurrent(before);
}

void DrawItemLabel(Dialog dialog, i16 item, std::string_view text) {
  const DrawingIn drawing(dialog);
  DrawTextOfItem(dialog, item, text, GetDialogItemRect(dialog, item));
}

void DrawSummaryPane(Dialog dialog, i16 item, std::string_view text) {
  constexpr i16 kSmallSize = 9;
  const DrawingIn drawing(dialog);
  const Rect rect = GetDialogItemRect(dialog, item);
  if (HasExtendedAppearance())
    HostDrawPaneFrame(&rect, IsDialogItemEnabled(dialog, item));
  else
    HostRectFrame(&rect);
  HostTextSetFont(kSmallDialogFont);
  HostTextSetSize(kSmallSize);
  // The margin keeps the text off the frame just drawn.
  DrawTextOfItem(dialog, item, text, Inset(rect, 3, 2));
}

void DrawGroupFrame(Dialog dialog, const Rect& frame, i16 titleItem) {
  const DrawingIn drawing(dialog);
  const RegionHandle open = HostRegionNew(), title = HostRegionNew();
  if (const Rect titleRect = GetDialogItemRect(dialog, titleItem);
      open && title && !IsEmpty(titleRect)) {
    // The clip region is the frame with one pixel around it, less the title with two pixels at
    // either side. The line drawn below thus breaks where the title stands. With an empty title,
    // or without memory for the regions, this is passed over and the frame is drawn unbroken.
    const Rect around = Inset(frame, -1, -1), gap = Inset(titleRect, -2, 0);
    HostRegionOfRect(open, &around);
    HostRegionOfRect(title, &gap);
    HostRegionSubtract(open, title, open);
    HostClipToRegion(open);
  }
  HostDialogDrawGroupFrame(&frame);
  HostRegionRelease(title);
  HostRegionRelease(open);
}
