#include "dialogs/dialog_runner.h"

#include <map>

#include "dialogs/dialog_items.h"
#include "host/sound.h"
#include "support/numbers.h"
#include "support/scope_exit.h"

namespace {

class Runner {
 public:
  Runner(Dialog dialog, const DialogHooks& hooks) : dialog_(dialog), hooks_(hooks) {}

  static Bool8 Filter(Dialog dialog, Event* event, i16* item) {
    const auto& filter = Of(dialog).hooks_.filter;
    return HostDialogDefaultFilter(dialog, event, item) || (filter && filter(dialog, event, item));
  }

  void Refresh(const ItemStates& states, i16 typedIn);
  void FocusUsableField() const;
  // Nothing for a click into a field, or for a hit that a filter reports on a dimmed item.
  std::optional<Hit> HitOn(i16 item) const;

 private:
  static Runner& Of(Dialog dialog) { return *static_cast<Runner*>(HostDialogRecord(dialog)); }
  static void DrawUserItem(Dialog dialog, i16 item);

  bool IsUsableField(i16 item) const;
  void Fill(const ItemState& now, const ItemState* before, bool typedIn) const;
  void Arrange(const ItemState& now, const ItemState* before) const;

  Dialog dialog_;
  const DialogHooks& hooks_;
  std::map<i16, ItemState> shown_;
  std::map<i16, std::string> fieldTexts_;  // as they stood after the last refresh
};

void Runner::DrawUserItem(Dialog dialog, i16 item) {
  if (!HostDialogRecord(dialog)) return;  // the run is over
  const Runner& runner = Of(dialog);
  const ItemState& state = runner.shown_.at(item);
  if (runner.hooks_.draw)
    runner.hooks_.draw(dialog, state);
  else
    DrawItemLabel(dialog, item, state.text.value_or(""));
}

// A value that the copy has refused is set back; a text is only set when the copy has a new one.
void Runner::Fill(const ItemState& now, const ItemState* before, bool typedIn) const {
  if (now.entries && (!before || now.entries != before->entries))
    SetPopupEntries(dialog_, now.item, *now.entries);
  if (now.value && *now.value != GetDialogItemValue(dialog_, now.item))
    SetDialogItemValue(dialog_, now.item, Saturate<i16>(*now.value));
  const bool isNew = !before || now.text != before->text;
  if (now.text && isNew && !typedIn && *now.text != GetDialogItemText(dialog_, now.item))
    SetDialogItemText(dialog_, now.item, *now.text);
}

void Runner::Arrange(const ItemState& now, const ItemState* before) const {
  if (before && now == *before) return;
  const i16 kind = GetDialogItemKind(dialog_, now.item);
  (kind == kStaticTextItem ? SetItemEnabledByKind : EnableDialogItem)(dialog_, now.item,
                                                                      !now.dimmed);
  MoveDialogItem(dialog_, now.item, now.right - (before ? before->right : 0),
                 now.down - (before ? before->down : 0));
  (now.hidden ? HideDialogItem : ShowDialogItem)(dialog_, now.item);
  if (kind != kUserItem) return;
  SetDialogItemProc(dialog_, now.item, DrawUserItem);
  InvalidateDialogItem(dialog_, now.item);
}

void Runner::Refresh(const ItemStates& states, i16 typedIn) {
  for (const ItemState& now : states) {
    const auto [entry, isFirst] = shown_.try_emplace(now.item, now);
    const ItemState* before = isFirst ? nullptr : &entry->second;
    Fill(now, before, now.item == typedIn);
    Arrange(now, before);
    entry->second = now;
  }
  for (i16 item = HostDialogItemCount(dialog_); item > 0; --item)
    if (GetDialogItemKind(dialog_, item) == kEditTextItem)
      fieldTexts_[item] = GetDialogItemText(dialog_, item);
  if (!IsUsableField(HostDialogFocusItem(dialog_))) FocusUsableField();
}

bool Runner::IsUsableField(i16 item) const {
  return fieldTexts_.contains(item) && IsDialogItemEnabled(dialog_, item) &&
         !IsDialogItemHidden(dialog_, item);
}

void Runner::FocusUsableField() const {
  for (const auto& [item, text] : fieldTexts_)
    if (IsUsableField(item)) return SelectWholeField(dialog_, item);
}

std::optional<Hit> Runner::HitOn(i16 item) const {
  if (!IsDialogItemEnabled(dialog_, item)) return std::nullopt;
  Hit hit{item, GetDialogItemValue(dialog_, item)};
  const i16 kind = GetDialogItemKind(dialog_, item);
  if (kind == kCheckBoxItem) hit.value = !hit.value;
  if (kind == kRadioButtonItem) hit.value = 1;
  if (const auto entries = GetPopupEntries(dialog_, item);
      hit.value >= 1 && hit.value <= std::ssize(entries))
    hit.text = entries[hit.value - 1];
  if (const auto field = fieldTexts_.find(item); field != fieldTexts_.end()) {
    hit.text = GetDialogItemText(dialog_, item);
    if (hit.text == field->second) return std::nullopt;
  }
  return hit;
}

}  // namespace

Status RunDialogItems(ModalDialog& modal, const std::function<ItemStates()>& show,
                      const std::function<Reaction(const Hit&)>& apply, const DialogHooks& hooks) {
  if (modal.Failure()) return modal.Failure();
  const Dialog dialog = modal.Get();
  Runner runner(dialog, hooks);
  HostDialogSetRecord(dialog, &runner);
  const ScopeExit forget([dialog] { HostDialogSetRecord(dialog, nullptr); });
  runner.Refresh(show(), 0);
  runner.FocusUsableField();

  for (i16 item; (item = modal.NextHit(Runner::Filter)) != kCancelItem;) {
    const std::optional<Hit> hit = runner.HitOn(item);
    if (!hit) continue;
    const Reaction reaction = apply(*hit);
    if (reaction.failure) return reaction.failure;
    if (item == kOkItem && !reaction.refused) return kSuccess;
    runner.Refresh(show(), GetDialogItemKind(dialog, item) == kEditTextItem ? item : i16{0});
    if (reaction.refused) HostSoundBeep(1);
    if (reaction.select) SelectWholeField(dialog, reaction.select);
  }
  return kCancelled;
}
