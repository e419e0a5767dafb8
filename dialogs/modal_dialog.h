#pragma once

#include <optional>

#include "dialogs/resource_files.h"
#include "host/dialogs.h"

// One dialog from its making to its end. While this lives, the component's resource files are open
// and the dialog is the current port; afterwards both are as before, also when opening failed.
//
//   ModalDialog dialog(self, kDialogId, &record);
//   if (dialog.Failure()) return dialog.Failure();
//   SetDialogItemText(dialog.Get(), kWidthField, width);
//   for (i16 item = 0; item != kOkItem && item != kCancelItem;) item = dialog.NextHit(Filter);
class ModalDialog {
 public:
  // With component 0 the dialog comes from the resource files that are open already. The record is
  // what HostDialogRecord answers.
  ModalDialog(Instance component, i16 id, void* record = nullptr,
              DialogFlags flags = kOptionsDialog);
  ~ModalDialog();

  Status Failure() const;
  Dialog Get() const { return dialog_; }

  // For a dialog that is complete; they are detached before it goes.
  void Attach(const DialogExtras& extras);

  // Shows the dialog, and runs it until an item is hit.
  i16 NextHit(DialogFilterProc filter = nullptr);

 private:
  std::optional<OpenResourceFiles> files_;
  Port portBefore_ = nullptr;
  Device deviceBefore_ = nullptr;
  Dialog dialog_ = nullptr;
  std::optional<DialogExtras> extras_;
};
