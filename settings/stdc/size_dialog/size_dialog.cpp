/*
 * Runs the modal dialog in which a client edits a size record. A SizeChoices, made from the record
 * and the source's dimensions, holds the working state: RunDialog takes the item states from it
 * and sends hits through Apply, with RefuseMinus and Draw as hooks. The caller's record is written
 * only after the dialog succeeds, so cancelling leaves it as it was.
 */
#include "dialogs/dialog_items.h"
#include "dialogs/dialog_runner.h"
#include "dialogs/drawing_in.h"
#include "host/events.h"
#include "host/rectangles.h"
#include "host/sound.h"
#include "settings/stdc/handlers.h"
#include "settings/stdc/size_dialog/size_choices.h"

namespace stdc {

namespace {

// A source that is null, unreadable or has an empty frame counts as 640 by 480, so that
// percentages have a real size to refer to.
Rect SourceFrame(PictureHandle picture) {
  Rect frame{};
  const bool known = settings::GetFrame(Source::Picture(picture), &frame) == kSuccess;
  return known && !IsEmpty(frame) ? frame : RectOfSize(640, 480);
}

// Keeps a minus out of the enabled item that has the focus: -12 typed there arrives as 12, with
// one beep.
bool RefuseMinus(Dialog dialog, Event* event, i16* item) {
  if (!IsKeyPress(*event) || CharacterOf(*event) != '-' ||
      !IsDialogItemEnabled(dialog, HostDialogFocusItem(dialog)))
    return false;
  HostSoundBeep(1);
  *item = 0;
  return true;
}

// A dimmed swatch is half-way to white.
void Draw(Dialog dialog, const ItemState& state) {
  const Rect rect = GetDialogItemRect(dialog, state.item);
  if (state.item != kSwatch) return DrawGroupFrame(dialog, rect, state.item + 1);
  const auto part = [&](int shift) {
    // The factor 0x101 spreads 8 bits over 16: 0x80 becomes 0x8080 and 0xFF becomes 0xFFFF. A
    // dimmed 0 becomes 0x7FFF.
    const int level = (*state.value >> shift & 0xFF) * 0x101;
    return static_cast<u16>(state.dimmed ? (level + 0xFFFF) / 2 : level);
  };
  const RGBColour colour{part(16), part(8), part(0)};
  const DrawingIn drawing(dialog);
  HostColourSetBack(&colour);
  HostRectErase(&rect);
  HostDialogDrawGroupFrame(&rect);
}

Reaction Apply(SizeChoices& choices, const Hit& hit) {
  constexpr u8 noPrompt[] = {0};
  RGBColour chosen{};
  // The colour changes only when the picker reports a choice; the hit goes on to the choices
  // either way.
  if (hit.item == kSwatch && HostRuntimePickColor({}, noPrompt, &choices.colour, &chosen))
    choices.colour = chosen;
  return choices.Apply(hit);
}

}  // namespace

ComponentResult RunSizeDialog(Settings* settings, SizeSettingsRecord* record,
                              PictureHandle source) {
  if (!record) return kBadParameter;
  const Rect frame = SourceFrame(source);
  SizeChoices choices(*record, WidthOf(frame), HeightOf(frame));
  ModalDialog dialog(settings->self, kSizeDialog, nullptr, kSizesDialog);
  if (dialog.Failure()) return kNoDialog;
  for (const i16 group : kSizeFrames) WidenItemToText(dialog.Get(), group + 1);
  dialog.Attach(settings->sheet);
  const Status status =
      RunDialog(dialog, choices, std::mem_fn(&SizeChoices::States), Apply, {RefuseMinus, Draw});
  if (status == kSuccess) *record = choices.Record();
  return status;
}

}  // namespace stdc
