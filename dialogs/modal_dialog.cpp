/*
 * Opens a dialog in steps, each of which needs the one before, and undoes them in the destructor.
 * A step that fails ends the constructor early, and Failure tells from the members which it was.
 */
#include "dialogs/modal_dialog.h"

#include "host/offscreens.h"
#include "host/windows.h"

ModalDialog::ModalDialog(Instance component, i16 id, void* record, DialogFlags flags) {
  HostOffscreenGetCurrent(&portBefore_, &deviceBefore_);
  if (component && !files_.emplace(component).Ok()) return;
  dialog_ = HostDialogCreateFromResource(id, nullptr, kInFront, flags);
  if (!dialog_) return;
  HostDialogSetRecord(dialog_, record);
  HostPortSetCurrent(dialog_);
}

ModalDialog::~ModalDialog() {
  // The host was given the address of extras_, so they are detached while both still exist. The
  // resource files close last, when files_ is destroyed after this body.
  if (extras_) HostDialogDetachExtras(dialog_, &*extras_);
  HostOffscreenSetCurrent(portBefore_, deviceBefore_);
  HostDialogDispose(dialog_);
}

Status ModalDialog::Failure() const {
  if (files_ && !files_->Ok()) return files_->Failure();
  return dialog_ ? kSuccess : kResourceMissing;
}

void ModalDialog::Attach(const DialogExtras& extras) {
  HostDialogAttachExtras(dialog_, &extras_.emplace(extras));
}

i16 ModalDialog::NextHit(DialogFilterProc filter) {
  // Without a dialog the answer is Cancel, so that a caller's loop ends.
  i16 item = kCancelItem;
  if (!dialog_) return item;
  HostWindowShow(dialog_);
  HostDialogRunModal(filter, &item);
  return item;
}
