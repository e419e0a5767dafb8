/*
 * Keeps the attached native windows in order and finds them by handle or by port, which is the
 * address of the entry itself. The list never moves its entries, so these addresses hold until
 * detaching. A window's use begins and ends with its entry.
 */
#include "standin/dialogs/native_windows.h"

#include <algorithm>
#include <list>

#include "standin/dialogs/desktop.h"

namespace {

std::list<NativeWindow> attached;  // the last is in front

template <class Value, class Member>
NativeWindow* Find(Value value, Member member) {
  const auto found = std::ranges::find(attached, value, member);
  return found == attached.end() ? nullptr : &*found;
}

}  // namespace

NativeWindow* NativeWindowOf(Port port) { return Find(port, &NativeWindow::AsWindow); }
NativeWindow* NativeWindowWith(void* handle) { return Find(handle, &NativeWindow::handle); }
NativeWindow* FrontNativeWindow() { return attached.empty() ? nullptr : &attached.back(); }

void AttachNativeWindow(void* handle) {
  if (!handle || NativeWindowWith(handle)) return;
  attached.emplace_back().handle = handle;
  attached.back().dialogsBehind = OpenDialogs().size();
  BeginNativeUse(attached.back());
}

void DetachNativeWindow(Window window) {
  NativeWindow* const native = NativeWindowOf(window);
  if (!native) return;
  // Must come before the removal, as the use keeps a pointer to the entry.
  EndNativeUse(*native);
  attached.remove_if([native](const NativeWindow& each) { return &each == native; });
}
