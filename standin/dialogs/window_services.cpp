/*
 * Serves the host's window calls from the open dialogs and the attached native windows. Calls that
 * change a window look it up with DialogOf first and do nothing when that finds no dialog. What
 * has to be redrawn gathers in the dialog's pending region: Show fills it, and the rectangle calls
 * grow or shrink that of the current port.
 */
#include "host/windows.h"
#include "standin/dialogs/desktop.h"
#include "standin/dialogs/native_windows.h"
#include "standin/dialogs/redrawing.h"
#include "standin/routine_table.h"

namespace {

// Makes a routine on a Window out of an action on a dialog, with the lookup and its null case in
// one place.
template <void (*Action)(DialogWindow&)>
void WithWindow(Window window) {
  if (DialogWindow* dialog = DialogOf(window)) Action(*dialog);
}

void Show(DialogWindow& dialog) {
  // A dialog that is shown already keeps its pending region as it is.
  if (!std::exchange(dialog.shown, true)) dialog.pending = Region(dialog.port.pixels.bounds);
}

Window FrontWindow() {
  Window front = FrontNativeWindow() ? FrontNativeWindow()->AsWindow() : nullptr;
  // The last shown dialog in the list wins; the native window counts when none is shown.
  for (DialogWindow* dialog : OpenDialogs())
    if (dialog->shown) front = dialog;
  return front;
}

void ServeNativeWindows(RoutineTable& host) {
  host.Serve(HostRuntimeAttachNativeWindow,
             [](void* handle, u32, u32) { AttachNativeWindow(handle); });
  host.Serve(HostRuntimeDetachNativeWindow, DetachNativeWindow);
  host.Serve(HostRuntimePortFromNativeWindow, [](void* handle) {
    NativeWindow* const native = NativeWindowWith(handle);
    return native ? native->AsWindow() : nullptr;
  });
  host.Serve(HostRuntimeNativeWindowFromPort, [](Port port) {
    const NativeWindow* const native = NativeWindowOf(port);
    return native ? native->handle : nullptr;
  });
}

}  // namespace

void ServeWindows(RoutineTable& host) {
  ServeNativeWindows(host);
  host.Serve(HostWindowShow, WithWindow<Show>);
  host.Serve(HostWindowSelect, WithWindow<BringToFront>);
  host.Serve(HostWindowFront, FrontWindow);
  host.Serve(HostWindowMove, [](Window window, i16 left, i16 top, Bool8) {
    // A Point holds its vertical part first.
    if (DialogWindow* dialog = DialogOf(window)) dialog->port.origin = {top, left};
  });
  host.Serve(HostWindowSize, [](Window window, i16 width, i16 height, Bool8) {
    if (DialogWindow* dialog = DialogOf(window)) dialog->Resize(width, height);
  });

  host.Serve(HostWindowInvalidateRect, [](const Rect* rect) {
    if (DialogWindow* dialog = DialogOf(CurrentPort())) dialog->pending.Add(*rect);
  });
  host.Serve(HostWindowValidateRect, [](const Rect* rect) {
    if (DialogWindow* dialog = DialogOf(CurrentPort())) dialog->pending.Remove(*rect);
  });
  host.Serve(HostWindowUpdateStart, WithWindow<BeginUpdate>);
  host.Serve(HostWindowUpdateDone, WithWindow<EndUpdate>);
}
