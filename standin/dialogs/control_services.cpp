/*
 * Answers the host's control calls from the items of the open dialogs. A Control is the address of
 * an Item, so a call that gets one looks it up with FindItem, directly or through ItemOf, before
 * it reads or changes the item. Best sizes, tracking and drawing are left to the dialog code.
 * ServeControls enters all handlers in the routine table.
 */
#include <cstring>

#include "host/controls.h"
#include "host/length_prefixed.h"
#include "standin/dialogs/desktop.h"
#include "standin/dialogs/redrawing.h"
#include "standin/dialogs/tracking.h"
#include "standin/routine_table.h"

namespace {

// A control that is gone, or none, reads as a blank one, and what is done to it is lost.
Item& ItemOf(Control control) {
  static Item blank({});
  Item* item = FindItem(control).Get();
  // The blank item is shared and made new at each miss, so a value set on one missing control does
  // not show up when the next is read.
  return item ? *item : blank = Item({});
}

bool KnowsBestSize(const Item& item) {
  // Relies on the order of Shape: what lies from kButton to kRadio must be just the shapes with a
  // best size.
  return item.shape >= Shape::kButton && item.shape <= Shape::kRadio;
}

Status SetData(Control control, i16, FourCC tag, u32 size, const void* data) {
  ControlFontRecord font;
  // The lookup must come before control is written to, as the pointer may be stale. The exact size
  // keeps memcpy within the caller's data.
  if (!FindItem(control).Get() || tag != 'font' || size != sizeof font) return kBadParameter;
  std::memcpy(&font, data, sizeof font);
  control->smallFont = font.style == kSmallDialogFont;
  return kSuccess;
}

i32 Answer(Control control, i16 message, void* parameter) {
  if (message != kControlGetBestSize || !KnowsBestSize(ItemOf(control))) return kBadParameter;
  // The appearance comes from the dialog, by item number, so the item alone is not enough here.
  const auto [dialog, number] = FindItem(control);
  *static_cast<ControlSize*>(parameter) = BestSize(dialog->AppearanceOf(number));
  return kSuccess;
}

void ServeValues(RoutineTable& host) {
  host.Serve(HostControlGetValue, [](Control control) { return ItemOf(control).value; });
  host.Serve(HostControlSetValue,
             [](Control control, i16 value) { ItemOf(control).SetValue(value); });
  host.Serve(HostControlGetMaximum, [](Control control) { return ItemOf(control).Maximum(); });
  host.Serve(HostControlSetMaximum, [](Control control, i16 maximum) {
    Item& item = ItemOf(control);
    item.maximum = maximum;
    item.maximumWasSet = true;
    // Passes the old value through SetValue once more, now under the new maximum.
    item.SetValue(item.value);
  });
  host.Serve(HostControlHighlight,
             [](Control control, i16 state) { ItemOf(control).state = state; });
  host.Serve(HostControlIsActive, [](Control control) {
    // ItemOf has to come first: control itself is read only when the item found is a control.
    return Bool8{ItemOf(control).IsControl() && control->state != kControlDimmed};
  });
  host.Serve(HostControlGetTitle, [](Control control, u8* title) {
    // The caller's buffer must have room for kTextFieldSize bytes.
    StoreText(ItemOf(control).text, {title, kTextFieldSize});
  });
  host.Serve(HostControlSetTitle, [](Control control, PString title) {
    if (ItemOf(control).IsControl()) control->text = TextOf(title);
  });
  host.Serve(HostControlGetMenu, [](Control control) { return ItemOf(control).CurrentMenu(); });
  host.Serve(HostControlSetMenu,
             [](Control control, Menu menu, i16) { ItemOf(control).givenMenu = menu; });
}

void ServePlaces(RoutineTable& host) {
  host.Serve(HostControlMove, [](Control control, i16 left, i16 top) {
    Rect& place = ItemOf(control).place;
    // Moves place alone; bounds, which HostDialogGetItem reports, stays as it was.
    place = RectAt(left, top, WidthOf(place), HeightOf(place));
  });
  host.Serve(HostControlResize, [](Control control, i16 width, i16 height) {
    Rect& place = ItemOf(control).place;
    place = RectAt(place.left, place.top, width, height);
  });
  host.Serve(HostControlSliderTrack, [](Control control, i16* first, i16* last) {
    *first = kSliderMargin;
    *last = Saturate<i16>(kSliderMargin + TrackLength(ItemOf(control).place));
  });
  host.Serve(HostControlAt, [](Window window, Point point) {
    const DialogWindow* dialog = DialogOf(window);
    Item* item = dialog ? dialog->At(dialog->ItemAt(point)) : nullptr;
    // An item that is no control, or is not usable now, answers null, as does a window that is no
    // dialog.
    return item && item->IsControl() && item->IsUsable() ? item : nullptr;
  });
}

}  // namespace

void ServeControls(RoutineTable& host) {
  ServeValues(host);
  ServePlaces(host);
  host.Serve(HostControlTrack, [](Control control, Point, void*) {
    const auto [dialog, number] = FindItem(control);
    // For a control that is gone the answer is 0, and dialog, then null, is not followed.
    return i16{dialog && TrackControl(*dialog, number)};
  });
  host.Serve(HostControlsUpdate, [](Window window, RegionHandle region) {
    // Nothing is drawn unless both the window and the region are known.
    if (DialogOf(window) && RegionOf(region)) DrawControls(*DialogOf(window), *RegionOf(region));
  });

  host.Serve(HostControlSetData, SetData);
  host.Serve(HostControlGetFeatures, [](Control control, u32* features) {
    // Here a missing control is an error and not a blank one, and the lookup again comes before
    // *control is read.
    if (!FindItem(control).Get()) return kBadParameter;
    *features = KnowsBestSize(*control) ? u32{kControlKnowsBestSize} : 0;
    return kSuccess;
  });
  host.Serve(HostControlSendMessage, Answer);
}
