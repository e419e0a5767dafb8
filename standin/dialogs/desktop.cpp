/*
 * Keeps the open dialogs in a list from back to front. OpenDialog builds one from its DLOG and
 * DITL resources and puts it at the end; CloseDialog takes it out and deletes it. The clock is
 * stopped at each opening and resumes when the last dialog closes. FindItem searches the same
 * list, so items of closed dialogs are not found.
 */
#include "standin/dialogs/desktop.h"

#include "standin/resources/resource_files.h"
#include "standin/system/clock.h"

namespace {

std::vector<DialogWindow*> dialogs;
DialogWindow* active = nullptr;

std::span<const u8> BytesOfResource(FourCC type, i16 id) {
  const Resource* resource = FindResource(type, id);
  return resource ? std::span(resource->bytes) : std::span<const u8>();
}

}  // namespace

DialogWindow* OpenDialog(i16 id) {
  const auto window = DialogIn(BytesOfResource('DLOG', id));
  const auto items = window ? ItemsIn(BytesOfResource('DITL', window->itemsId)) : std::nullopt;
  if (!items) return nullptr;
  // Owned until the release below, so that a failure on the way deletes it.
  OwnedObject<DialogWindow> dialog(NewObject<DialogWindow>(*window));
  if (!dialog || !dialog->Append(*items)) return nullptr;
  dialog->MoveFocus(1);
  dialogs.push_back(dialog.get());
  tickClock.Stop();
  return dialog.release();
}

void CloseDialog(Window window) {
  DialogWindow* dialog = DialogOf(window);
  if (!dialog) return;
  // The current port, active and the list must let go of the dialog before it is deleted.
  if (CurrentPort() == window) SetCurrentPort(nullptr);
  if (active == dialog) active = nullptr;
  std::erase(dialogs, dialog);
  DeleteObject(dialog);
  if (dialogs.empty()) tickClock.Resume();
}

std::vector<DialogWindow*> OpenDialogs() { return dialogs; }

DialogWindow* FrontDialog() { return dialogs.empty() ? nullptr : dialogs.back(); }

void BringToFront(DialogWindow& dialog) {
  std::erase(dialogs, &dialog);
  dialogs.push_back(&dialog);
}

// Activating A, A and then B answers true, false, true.
bool Activate(DialogWindow& dialog) { return std::exchange(active, &dialog) != &dialog; }

// Only compares addresses, so a handle whose item is gone is never followed.
FoundItem FindItem(const void* handle) {
  for (DialogWindow* dialog : dialogs)
    for (i16 number = 1; number <= dialog->Count(); ++number)
      if (dialog->At(number) == handle) return {dialog, number};
  return {};
}
