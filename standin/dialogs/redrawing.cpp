/*
 * Repaints the parts of a dialog whose items have changed since they were last compared.
 * NeedsUpdate gathers the changed places in the pending region, BeginUpdate makes that region the
 * clip and erases it, and EndUpdate restores the former clip. Update runs all of this around the
 * drawing of the items. TakePicture only copies the pixels as they are, so changes still pending
 * do not show in it.
 */
#include "standin/dialogs/redrawing.h"

#include "standin/dialogs/desktop.h"
#include "standin/drawing/offscreens.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/shapes.h"

namespace {

// Whatever the procedure does to the port is undone.
void DrawUserItem(DialogWindow& dialog, i16 number) {
  Item& item = *dialog.At(number);
  // Reset even when there is no procedure, so that nothing is left from an earlier drawing.
  item.text.clear();
  item.drawnTextFits = true;
  if (!item.draw) return;
  const Port before = CurrentPort();
  PortState& port = dialog.port;
  // Gives a tuple of references into the port: reading it copies the fields, and assigning to it
  // writes them back.
  const auto state = [&] {
    return std::tie(port.fore, port.back, port.pen, port.textFont, port.textFace, port.textMode,
                    port.textSize, port.clip);
  };
  // Rebuilt as a tuple of values, because a copy of the references would follow the procedure's
  // changes.
  const auto saved = std::apply([](const auto&... all) { return std::tuple(all...); }, state());
  SetCurrentPort(&dialog);
  item.draw(&dialog, number);
  state() = saved;
  SetCurrentPort(before);
}

template <class Test>
void DrawItems(const DialogWindow& dialog, const Region& region, Test counts) {
  for (i16 number = 1; number <= dialog.Count(); ++number)
    if (const Item& item = *dialog.At(number); counts(item) && region.Touches(item.Place()))
      DrawItem(dialog.port, dialog.AppearanceOf(number));
}

}  // namespace

bool NeedsUpdate(DialogWindow& dialog) {
  if (!dialog.shown) return false;
  // Never shrinks, so items that are gone are still compared. With 5 known and 3 left, numbers 4
  // and 5 meet an empty appearance and their old places become pending.
  dialog.known.resize(std::max(dialog.known.size(), dialog.items.size()));
  for (i16 number = 1; number <= std::ssize(dialog.known); ++number) {
    Appearance now = dialog.At(number) ? dialog.AppearanceOf(number) : Appearance();
    Appearance& before = dialog.known[number - 1];
    if (now == before) continue;
    // Both places count: a moved item must be erased where it was and drawn where it is.
    dialog.pending.Add(before.bounds);
    dialog.pending.Add(now.bounds);
    before = std::move(now);
  }
  dialog.pending = dialog.pending.Within(dialog.port.pixels.bounds);
  return !dialog.pending.IsEmpty();
}

void BeginUpdate(DialogWindow& dialog) {
  // A second begin would save the update's clip over the real one, which would then be lost.
  if (dialog.clipBeforeUpdate) return;
  // From the inside out: pending is emptied, its region becomes the clip, and the clip it replaces
  // is kept for EndUpdate.
  dialog.clipBeforeUpdate = std::exchange(dialog.port.clip, std::exchange(dialog.pending, {}));
  FillRect(dialog.port, dialog.port.pixels.bounds, kWindowColour);
}

void EndUpdate(DialogWindow& dialog) {
  if (dialog.clipBeforeUpdate)
    dialog.port.clip = *std::exchange(dialog.clipBeforeUpdate, std::nullopt);
}

void Update(DialogWindow& dialog) {
  if (!NeedsUpdate(dialog)) return;
  BeginUpdate(dialog);
  const Region region = dialog.port.clip;
  DrawItems(dialog, region, [](const Item& item) { return item.shape == Shape::kBox; });
  for (i16 number = 1; number <= dialog.Count(); ++number)
    if (const Item& item = *dialog.At(number);
        item.shape == Shape::kUser && region.Touches(item.bounds))
      DrawUserItem(dialog, number);
  DrawItems(dialog, region, [](const Item& item) { return item.shape != Shape::kBox; });
  EndUpdate(dialog);
}

void DrawControls(const DialogWindow& dialog, const Region& region) {
  DrawItems(dialog, region, [](const Item& item) { return item.IsControl(); });
}

Status TakePicture(const DialogWindow& dialog, Point mouse, Offscreen* picture) {
  const PixMap& contents = dialog.port.pixels;
  const Rect frame = FrameAround(contents.bounds);
  if (const Status status = NewOffscreen(picture, 32, frame, nullptr, nullptr, 0)) return status;
  const PortState& port = PortOf(*picture);
  DrawWindowFrame(port, frame, dialog.title);
  // The contents go over the frame and the cursor over both, so this order matters.
  CopyPixels(contents, contents.bounds, port.pixels, contents.bounds);
  DrawCursor(port, shownCursor, ToLocal(dialog.port, mouse));
  return kSuccess;
}
