/*
 * Fills a dialog's items with fixed texts and runs it with reactions that change nothing. As OK is
 * also the cancel item, a kCancelled result counts as success.
 */
#include "codecs/shell/facts_dialog.h"

#include "dialogs/dialog_runner.h"
#include "dialogs/resource_texts.h"

Status RunFactsDialog(Instance self, i16 id, std::span<const Fact> facts) {
  ModalDialog dialog(self, id, nullptr, kPlainDialog);
  if (dialog.Failure()) return dialog.Failure();
  HostDialogSetCancelItem(dialog.Get(), kOkItem);
  ItemStates states;
  for (const auto& [item, entry, suffix] : facts)
    states.push_back({.item = item, .text = (entry ? ResourceText(id, entry) : "") + suffix});
  const Status status = RunDialogItems(
      dialog, [&] { return states; }, [](const Hit&) { return Reaction{}; }, {});
  return status == kCancelled ? kSuccess : status;
}
