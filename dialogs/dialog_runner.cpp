#include "dialogs/dialog_runner.h"

#include <map>

#include "dialogs/dialog_items.h"
#include "dialogs/safe_filter.h"
#include "dialogs/shown_items.h"
#include "host/sound.h"
#include "support/scope_exit.h"

namespace {

class Runner {
 public:
  Runner(Dialog dialog, const DialogHooks& hooks) : dialog_(dialog), hooks_(hooks) {}

  // The host calls this, and the procedure for user items.
  static Bool8 Filter(Dialog dialog, Event* event, i16* item) {
    Runner& runner = Of(dialog);
    const DialogHooks& hooks = runner.hooks_;
    return FilterSafely(runner.failure_, item, [&] {
      return (hooks.firstFilter && hooks.firstFilter(dialog, event, item)) ||
             HostDialogDefaultFilter(dialog, event, item) ||
             (hooks.filter && hooks.filter(dialog, event, item));
    });
  }
  Status Failure() const { return failure_; }

  void Refresh(const ItemStates& states, i16 typedIn);
  void FocusUsableField() const;
  // Nothing for a click into a field, or for a hit that a filter reports on a dimmed item.
  std::optional<Hit> HitOn(i16 item) const;

 private:
  static Runner& Of(Dialog dialog) { return *static_cast<Runner*>(HostDialogRecord(dialog)); }
  static void DrawUserItem(Dialog dialog, i16 item);

  void Draw(i16 item) const;
  bool IsUsableField(i16 item) const;

  Dialog dialog_;
  const DialogHooks& hooks_;
  ShownItems shown_{dialog_, DrawUserItem};
  std::map<i16, std::string> fieldTexts_;  // as they stood after the last refresh
  Status failure_ = kSuccess;              // of what the host has called
};

void Runner::DrawUserItem(Dialog dialog, i16 item) {
  if (!HostDialogRecord(dialog)) return;  // the run is over
  Runner& runner = Of(dialog);
  const Status status = WithoutThrowing([&] {
    runner.Draw(item);
    return kSuccess;
  });
  if (status != kSuccess) runner.failure_ = status;
}

void Runner::Draw(i16 item) const {
  const ItemState& state = *shown_.Find(item);
  if (state.title)
    DrawGroupFrame(dialog_, GetDialogItemRect(dialog_, item), state.title);
  else if (hooks_.draw)
    hooks_.draw(dialog_, state);
  else
    DrawItemLabel(dialog_, item, state.text.value_or(""));
}

void Runner::Refresh(const ItemStates& states, i16 typedIn) {
  shown_.Refresh(states, typedIn);
  fieldTexts_.clear();  // items come and go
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
  if (const auto entries = GetPopupEntries(dialog_, item); !entries.empty()) {
    if (hit.value < 1 || hit.value > std::ssize(entries)) return std::nullopt;
    hit.text = entries[hit.value - 1];
  }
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
  return runner.Failure() ? runner.Failure() : Status{kCancelled};
}
