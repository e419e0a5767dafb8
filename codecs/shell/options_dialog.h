#pragma once

#include "dialogs/dialog_runner.h"

// Selector 11 of an image compressor: runs its dialog on the value, and after OK answers what
// `store` makes of the choice. Cancel is no failure. The client's filter, which may be null, gets
// the events that the default one leaves.
template <class Value, class Show, class Apply, class Store>
Status RunOptionsDialog(Instance self, i16 id, DialogFilterProc filter, Value value, Show show,
                        Apply apply, Store store) {
  ModalDialog dialog(self, id);
  if (dialog.Failure()) return kOutOfMemory;
  const Status status = RunDialog(dialog, value, show, apply, {.filter = filter});
  if (status == kCancelled) return kSuccess;
  return status == kSuccess ? store(value) : status;
}
