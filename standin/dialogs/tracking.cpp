/*
 * Turns a finished mouse press in a dialog's control into a new value and a hit or a miss.
 * TrackControl waits for the release, then goes by the choice that came with the click or, without
 * one, by the place of the release. A pop-up's choice passes through ChosenEntry, whose
 * StepFailure Choose catches and hands to the input queue.
 */
#include "standin/dialogs/tracking.h"

#include "standin/dialogs/input_queue.h"

namespace {

std::string_view Trimmed(std::string_view text) {
  // Text of nothing but spaces comes out empty: the search gives npos, which min turns into the
  // size.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

// Entries count from 1, so 0 is free to say that none matched. The first of several equal texts
// wins.
i16 EntryWithText(const MenuRecord& menu, std::string_view text) {
  for (i16 entry = 1; entry <= menu.Count(); ++entry)
    if (Trimmed(menu.entries[entry - 1].text) == Trimmed(text)) return entry;
  return 0;
}

std::string Offer(const MenuRecord& menu) {
  std::string offer;
  for (const MenuEntry& entry : menu.entries)
    if (CanBeChosen(entry)) offer += (offer.empty() ? "\"" : ", \"") + entry.text + '"';
  return offer.empty() ? "none" : offer;
}

// The entry is looked up only now: dialogs rebuild menus when the mouse goes down on them.
i16 ChosenEntry(const Item& popup, const Choice& choice) {
  const Menu menu = popup.CurrentMenu();
  if (!menu) throw StepFailure("the pop-up has no menu");
  const std::string* text = std::get_if<std::string>(&choice);
  const i16 entry = text ? EntryWithText(*menu, *text) : std::get<i16>(choice);
  if (!menu->At(entry)) throw StepFailure("there is no such entry; there are " + Offer(*menu));
  if (!CanBeChosen(*menu->At(entry))) throw StepFailure("the entry cannot be chosen");
  if (entry > popup.Maximum()) throw StepFailure("the entry lies beyond the pop-up's maximum");
  return entry;
}

bool Choose(Item& item, const Choice& choice) try {
  if (item.shape == Shape::kPopup && !std::holds_alternative<std::monostate>(choice))
    item.SetValue(ChosenEntry(item, choice));
  else if (const i16* value = std::get_if<i16>(&choice))
    item.SetValue(*value);
  return true;
} catch (const StepFailure& failure) {
  inputQueue.Fail(failure.what());
  return false;
}

}  // namespace

bool TrackControl(DialogWindow& dialog, i16 number) {
  Item& item = *dialog.At(number);
  if (!item.IsUsable()) return false;
  while (inputQueue.ButtonHeld()) {
  }
  if (const std::optional<Choice> choice = inputQueue.TakeChoice()) return Choose(item, *choice);
  const Point released = ToLocal(dialog.port, inputQueue.IdleEvent().where);
  // A slider takes its value from the release and is a hit wherever that lies; other controls need
  // it inside.
  if (item.shape != Shape::kSlider) return IsInside(released, item.place);
  item.SetValue(SliderValueAt(dialog.AppearanceOf(number), released.h));
  return true;
}
