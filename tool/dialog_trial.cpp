/*
 * Shows a dialog of a resource file with plain behaviour in place of its component's. TryDialog
 * opens the text as a resource file, gives user items a frame and passes hits to Switch until OK
 * or Cancel ends the dialog.
 */
#include "tool/dialog_trial.h"

#include <cstdio>

#include "dialogs/dialog_items.h"
#include "dialogs/modal_dialog.h"
#include "standin/dialog_orders.h"
#include "support/scope_exit.h"
#include "tool/files.h"

namespace {

void DrawAsFrame(Dialog dialog, i16 item) {
  DrawGroupFrame(dialog, GetDialogItemRect(dialog, item), 0);
}

void Switch(Dialog dialog, i16 item) {
  const auto isRadio = [&](i16 other) {
    return GetDialogItemKind(dialog, other) == kRadioButtonItem;
  };
  if (GetDialogItemKind(dialog, item) == kCheckBoxItem)
    SetDialogItemValue(dialog, item, !GetDialogItemValue(dialog, item));
  if (!isRadio(item)) return;
  // Goes back to the first radio button of the run, then sets them all. With buttons 9 to 11 and a
  // hit on 10, it turns 9 off, 10 on and 11 off.
  i16 other = item;
  while (isRadio(other - 1)) --other;
  for (; isRadio(other); ++other) SetDialogItemValue(dialog, other, other == item);
}

}  // namespace

std::optional<DialogAnswer> TryDialog(const char* resourceFile, i16 id) {
  const std::optional<std::string> text = ReadWholeFile(resourceFile);
  if (!text) return std::nullopt;
  CString problems;
  const ResFile file = StandInOpenResourceText(text->c_str(), resourceFile, &problems);
  const ScopeExit close([file] { HostResourceFileClose(file); });
  std::fputs(problems, stderr);
  if (*problems) return std::nullopt;

  ModalDialog modal(0, id);
  // This failure is an answer for the caller to explain, while an empty result means the reason is
  // already told.
  if (modal.Failure()) return DialogAnswer{modal.Failure()};
  const Dialog dialog = modal.Get();
  for (i16 item = HostDialogItemCount(dialog); item > 0; --item)
    if (GetDialogItemKind(dialog, item) == kUserItem) SetDialogItemProc(dialog, item, DrawAsFrame);
  i16 item;
  while ((item = modal.NextHit()) != kOkItem && item != kCancelItem) Switch(dialog, item);
  return DialogAnswer{item == kOkItem ? kSuccess : kCancelled};
}
