/*
 * Brings a dialog's items in line with a list of states, remembering the last state of each item.
 * Refresh passes the old and the new state first to Fill, for contents, and then to Arrange, for
 * place and looks. Only then does the new state replace the old one.
 */
#include "dialogs/shown_items.h"

#include "dialogs/dialog_items.h"
#include "support/numbers.h"

// A value that the copy has refused is set back; a text is only set when the copy has a new one.
void ShownItems::Fill(const ItemState& now, const ItemState* before, bool typedIn) const {
  const i16 item = firstItem_ + now.item;
  // Entries are set before the value, which counts among them.
  if (now.entries && (!before || now.entries != before->entries))
    SetPopupEntries(dialog_, item, *now.entries);
  if (now.dimmedEntries) DimPopupEntries(dialog_, item, *now.dimmedEntries);
  // Compared with the item itself, not with the last state: a refused click changes the item while
  // the state stays the same.
  if (now.value && *now.value != GetDialogItemValue(dialog_, item))
    SetDialogItemValue(dialog_, item, Saturate<i16>(*now.value));
  const bool isNew = !before || now.text != before->text;
  if (now.text && isNew && !typedIn && *now.text != GetDialogItemText(dialog_, item))
    SetDialogItemText(dialog_, item, *now.text);
}

void ShownItems::Arrange(const ItemState& now, const ItemState* before) const {
  if (before && now == *before) return;
  const i16 item = firstItem_ + now.item, kind = GetDialogItemKind(dialog_, item);
  (kind == kStaticTextItem ? SetItemEnabledByKind : EnableDialogItem)(dialog_, item, !now.dimmed);
  // Moves are relative, so only the difference counts: from right = 10 to right = 30 the item
  // moves by 20.
  MoveDialogItem(dialog_, item, now.right - (before ? before->right : 0),
                 now.down - (before ? before->down : 0));
  (now.hidden ? HideDialogItem : ShowDialogItem)(dialog_, item);
  if (kind != kUserItem) return;
  if (now.title) FitGroupTitle(dialog_, firstItem_ + now.title);
  SetDialogItemProc(dialog_, item, draw_);
  InvalidateDialogItem(dialog_, item);
}

void ShownItems::Refresh(const ItemStates& states, i16 typedIn) {
  for (const ItemState& now : states) {
    const auto [entry, isFirst] = shown_.try_emplace(now.item, now);
    // A first state is already in the map and would equal itself, so null stands for "nothing
    // shown yet" and has everything set.
    const ItemState* before = isFirst ? nullptr : &entry->second;
    Fill(now, before, now.item == typedIn);
    Arrange(now, before);
    entry->second = now;
  }
}

const ItemState* ShownItems::Find(i16 item) const {
  const auto found = shown_.find(item);
  return found == shown_.end() ? nullptr : &found->second;
}
