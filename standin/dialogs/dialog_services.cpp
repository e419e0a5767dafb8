/*
 * Answers the host's dialog calls from the open DialogWindows. Handlers that work on a dialog look
 * it up with DialogOf, and its items with ItemOf; for an unknown dialog they do nothing, or answer
 * an empty value or an error. Texts come as bare handles and are found through FindItem. RunModal
 * gives the front dialog to the modal loop, and a colour chooser is answered from the input queue.
 */
#include "host/dialogs.h"
#include "host/length_prefixed.h"
#include "standin/dialogs/desktop.h"
#include "standin/dialogs/input_queue.h"
#include "standin/dialogs/modal_loop.h"
#include "standin/routine_table.h"

namespace {

// Null when the dialog is not open, so callers have to check.
Item* ItemOf(Dialog dialog, i16 number) {
  return DialogOf(dialog) ? DialogOf(dialog)->At(number) : nullptr;
}

void GetItem(Dialog dialog, i16 number, i16* kind, void** handle, Rect* bounds) {
  Item* item = ItemOf(dialog, number);
  // Each result may be left out. For a missing item they are 0, null and an empty rectangle, never
  // what the caller had there before.
  if (kind) *kind = item ? item->Kind() : i16{0};
  // A user item answers with its drawing procedure. For the others the handle is the address of
  // the item, by which FindItem gets back to it.
  if (handle)
    *handle = item && item->shape == Shape::kUser ? reinterpret_cast<void*>(item->draw) : item;
  if (bounds) *bounds = item ? item->bounds : Rect{};
}

// An item stays of its kind, and keeps its control or text.
void SetItem(Dialog dialog, i16 number, i16 kind, void* handle, const Rect* bounds) {
  Item* item = ItemOf(dialog, number);
  if (!item) return;
  // Of kind, only the kItemDisabled bit is taken over.
  item->disabled = kind & kItemDisabled;
  item->bounds = *bounds;
  if (item->shape != Shape::kUser) return;
  // Another procedure has yet to draw, so the area is marked as pending. This must be compared
  // before draw is overwritten.
  if (handle != reinterpret_cast<void*>(item->draw)) DialogOf(dialog)->pending.Add(*bounds);
  item->draw = reinterpret_cast<UserItemDrawProc>(handle);
}

void SetText(void* handle, PString text) {
  Item* item = FindItem(handle).Get();
  // Setting the same text again leaves the selection alone; a new text puts it behind the end.
  if (!item || item->text == TextOf(text)) return;
  item->text = TextOf(text);
  item->Select(kEndOfText, kEndOfText);
}

void SelectText(Dialog dialog, i16 number, i16 start, i16 end) {
  Item* item = ItemOf(dialog, number);
  // Only a field can get the focus through this call; for other items nothing changes.
  if (!item || item->shape != Shape::kField) return;
  DialogOf(dialog)->focus = number;
  item->Select(start, end);
}

void Park(Item* item, bool parked) {
  // Hiding what is hidden must not move it again, or showing it once would not bring it back.
  if (!item || IsParked(item->bounds) == parked) return;
  const i32 way = parked ? kHiddenItemOffset : -kHiddenItemOffset;
  // Both rectangles are set from bounds: a left edge of 20 goes to 20 + kHiddenItemOffset, and
  // showing it takes the offset off again.
  item->place = item->bounds = Moved(item->bounds, way, way);
}

// Each rectangle keeps its own top left corner, as the two differ once a control has been moved by
// itself.
void SizeItem(Dialog dialog, i16 number, i16 width, i16 height) {
  if (Item* item = ItemOf(dialog, number))
    for (Rect* rect : {&item->bounds, &item->place})
      *rect = RectAt(rect->left, rect->top, width, height);
}

void AppendItems(Dialog dialog, Handle list, i16) {
  if (!DialogOf(dialog) || !heap.IsHandle(list)) return;
  // A list that cannot be parsed adds nothing, and the caller is not told.
  if (const auto items = ItemsIn(heap.Contents(list))) DialogOf(dialog)->Append(*items);
}

void ServeItems(RoutineTable& host) {
  host.Serve(HostDialogItemCount,
             [](Dialog dialog) { return DialogOf(dialog) ? DialogOf(dialog)->Count() : i16{0}; });
  host.Serve(HostDialogGetItem, GetItem);
  host.Serve(HostDialogSetItem, SetItem);
  host.Serve(HostDialogGetItemText, [](void* handle, u8* text) {
    const Item* item = FindItem(handle).Get();
    StoreText(item ? item->text : "", {text, kTextFieldSize});
  });
  host.Serve(HostDialogSetItemText, SetText);
  host.Serve(HostDialogSelectText, SelectText);
  host.Serve(HostDialogFocusItem,
             [](Dialog dialog) { return DialogOf(dialog) ? DialogOf(dialog)->focus : i16{0}; });
  host.Serve(HostDialogHideItem, [](Dialog dialog, i16 item) { Park(ItemOf(dialog, item), true); });
  host.Serve(HostDialogShowItem,
             [](Dialog dialog, i16 item) { Park(ItemOf(dialog, item), false); });
  host.Serve(HostDialogSizeItem, SizeItem);
  host.Serve(HostDialogFindItem, [](Dialog dialog, Point point) {
    // The answer counts from 0, while items count from 1: item 3 gives 2. No item is 0 and gives
    // -1, the same as for an unknown dialog.
    return static_cast<i16>(DialogOf(dialog) ? DialogOf(dialog)->ItemAt(point) - 1 : -1);
  });
  host.Serve(HostDialogAppendItems, AppendItems);
  host.Serve(HostDialogRemoveItems, [](Dialog dialog, i16 count) {
    if (DialogOf(dialog)) DialogOf(dialog)->RemoveLast(count);
  });
}

void RunModal(DialogFilterProc filter, i16* item) {
  *item = kCancelItem;  // also when memory runs out on the way
  // The call names no dialog, so the one in front is run. Without one, the answer stays
  // kCancelItem.
  if (FrontDialog()) *item = RunUntilHit(*FrontDialog(), filter);
}

Bool8 DefaultFilter(Dialog dialog, Event* event, i16* item, u32) {
  const i16 hit = DialogOf(dialog) ? StandardKeyHit(*DialogOf(dialog), *event) : i16{0};
  // A key that hits nothing leaves the caller's item as it was.
  if (hit) *item = hit;
  return hit != 0;
}

Status SetCancelItem(Dialog dialog, i16 item) {
  if (!DialogOf(dialog)) return kBadParameter;
  DialogOf(dialog)->cancelItem = item;
  return kSuccess;
}

}  // namespace

void ServeDialogs(RoutineTable& host) {
  // Only the id counts; the other arguments are ignored.
  host.Serve(HostDialogCreateFromResource,
             [](i16 id, void*, i32, u32) -> Dialog { return OpenDialog(id); });
  host.Serve(HostDialogDispose, [](Dialog dialog) { CloseDialog(dialog); });
  host.Serve(HostDialogSetRecord, [](Dialog dialog, void* record) {
    if (DialogOf(dialog)) DialogOf(dialog)->record = record;
  });
  host.Serve(HostDialogRecord,
             [](Dialog dialog) { return DialogOf(dialog) ? DialogOf(dialog)->record : nullptr; });
  host.Serve(HostDialogAttachExtras,
             [](Dialog, const DialogExtras*) {});  // all windows stand alone
  // Since attaching does nothing, detaching can share its handler.
  host.ServeSame(HostDialogDetachExtras, HostDialogAttachExtras);

  host.Serve(HostDialogRunModal, RunModal);
  host.Serve(HostDialogDefaultFilter, DefaultFilter);
  host.Serve(HostDialogSetCancelItem, SetCancelItem);
  ServeItems(host);

  // Frames go into the current port, not into the front dialog, so the caller has to set the port
  // first.
  host.Serve(HostDialogDrawGroupFrame,
             [](const Rect* frame) { DrawFrame(PortOf(CurrentPort()), *frame, false); });
  // The last argument of DrawFrame is the reverse of active; a group frame passes false and so
  // looks like an active pane.
  host.Serve(HostDrawPaneFrame, [](const Rect* frame, Bool8 active) {
    DrawFrame(PortOf(CurrentPort()), *frame, !active);
  });
  // No chooser opens. A queued colour is used up and answers true; without one, chosen is left
  // untouched and the answer is false.
  host.Serve(HostRuntimePickColor, [](Point, PString, const RGBColour*, RGBColour* chosen) {
    const std::optional<RGBColour> colour = inputQueue.TakeColour();
    if (colour) *chosen = *colour;
    return Bool8{colour.has_value()};
  });
}
