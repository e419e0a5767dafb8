/*
 * Runs a dialog until an item is hit. Each round offers pending updates first and then one step of
 * input, and both pass through Offer: the filter sees an event first, then the standard keys, then
 * the item clicked or the field with the focus. A filter may close the dialog, so Alive is asked
 * before it is used again.
 */
#include "standin/dialogs/modal_loop.h"

#include "standin/dialogs/desktop.h"
#include "standin/dialogs/input_queue.h"
#include "standin/dialogs/redrawing.h"
#include "standin/dialogs/tracking.h"

namespace {

i16 HandleClick(DialogWindow& dialog, const Event& event) {
  const i16 number = dialog.ItemAt(ToLocal(dialog.port, event.where));
  Item* item = dialog.At(number);
  if (!item || !item->IsUsable()) return 0;
  // A control that TrackControl answers false for is no hit, and the loop goes on.
  if (item->IsControl() && !TrackControl(dialog, number)) return 0;
  if (item->shape == Shape::kField) {
    dialog.focus = number;
    // Select cuts both ends down to the length of the text, which puts the caret behind the last
    // character.
    item->Select(kEndOfText, kEndOfText);
  }
  return number;
}

i16 HandleKey(DialogWindow& dialog, const Event& event) {
  if (event.modifiers & Event::kCommand) return 0;
  if (CharacterOf(event) == kKeyTab) {
    dialog.MoveFocus(event.modifiers & Event::kShift ? -1 : 1);
    return 0;
  }
  Item* field = dialog.At(dialog.focus);
  // A key counts as a hit when it changes the text; moving the caret answers 0.
  return field && field->IsUsable() && field->Edit(CharacterOf(event)) ? dialog.focus : i16{0};
}

// The item that the event hits, or 0.
i16 Offer(DialogWindow& dialog, DialogFilterProc filter, Event event) {
  i16 hit = 0;
  // A filter that takes the event ends its way here, even with a hit of 0. If it declines, changes
  // it made to the event hold for what follows.
  if (filter && filter(&dialog, &event, &hit)) return hit;
  if (!Alive(&dialog)) return 0;
  if ((hit = StandardKeyHit(dialog, event))) return hit;
  if (event.kind == Event::kMouseDown) return HandleClick(dialog, event);
  return IsKeyPress(event) ? HandleKey(dialog, event) : i16{0};
}

Event WindowEvent(Event::Kind kind, DialogWindow& window) {
  Event event = inputQueue.IdleEvent();
  event.kind = kind;
  event.window = &window;
  return event;
}

// Windows behind the dialog have theirs too. What the filter leaves pending is drawn.
i16 OfferUpdates(DialogWindow& dialog, DialogFilterProc filter) {
  for (DialogWindow* window : OpenDialogs()) {
    if (!Alive(&dialog) || !Alive(window) || !NeedsUpdate(*window)) continue;
    const i16 hit = Offer(dialog, filter, WindowEvent(Event::kUpdate, *window));
    // Drawn before a hit is returned, so that the update is not lost when the loop ends.
    if (Alive(window)) Update(*window);
    if (hit) return hit;
  }
  return 0;
}

i16 OfferInput(DialogWindow& dialog, DialogFilterProc filter) {
  if (const std::optional<Looker> looker = inputQueue.TakeLooker()) {
    looker->look(&dialog, looker->refCon);
    return 0;
  }
  // Asked before Next, because Next may take the last event, which still deserves its ordinary
  // answer.
  const bool isOver = inputQueue.IsOver();
  const i16 hit = Offer(dialog, filter, inputQueue.Next());
  if (!isOver || hit == kOkItem || hit == kCancelItem || !Alive(&dialog)) return hit;
  // The flag flips whenever an answer is forced, so a dialog that is run again after Cancel gets
  // OK.
  dialog.wasCancelled = !dialog.wasCancelled;
  return dialog.wasCancelled ? kCancelItem : kOkItem;
}

}  // namespace

i16 StandardKeyHit(const DialogWindow& dialog, const Event& event) {
  if (!IsKeyPress(event)) return 0;
  const char key = CharacterOf(event);
  const bool cancels = key == kKeyEscape || (key == '.' && (event.modifiers & Event::kCommand));
  if (!cancels && key != kKeyReturn && key != kKeyEnter) return 0;
  const i16 number = cancels ? dialog.cancelItem : kOkItem;
  return dialog.At(number) && !dialog.At(number)->IsDimmed() ? number : i16{0};
}

i16 RunUntilHit(DialogWindow& dialog, DialogFilterProc filter) {
  i16 hit = 0;
  if (dialog.shown && Activate(dialog))
    hit = Offer(dialog, filter, WindowEvent(Event::kActivate, dialog));
  while (hit == 0 && Alive(&dialog)) {
    hit = OfferUpdates(dialog, filter);
    if (hit == 0 && Alive(&dialog)) hit = OfferInput(dialog, filter);
  }
  // Without a hit the loop ends because the dialog is gone, which counts as Cancel.
  return hit ? hit : kCancelItem;
}
