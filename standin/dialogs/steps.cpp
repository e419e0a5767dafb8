/*
 * Turns written steps into mouse and key gestures for the window in front. Waits and colours go
 * into the queue directly, while other steps go in as plans that are worked out when their turn
 * comes. A plan therefore sees the dialogs, items and places as the steps before it have left
 * them. A step that cannot be done throws StepFailure, for bad text while posting and for a
 * missing or unfit item only when the plan runs.
 */
#include "standin/dialogs/steps.h"

#include "standin/dialogs/desktop.h"
#include "standin/dialogs/native_windows.h"
#include "standin/dialogs/step_text.h"

namespace {

using Inputs = std::vector<Input>;

DialogWindow& ShownDialog() {
  if (!FrontDialog() || !FrontDialog()->shown) throw StepFailure("no dialog is shown");
  return *FrontDialog();
}

Item& ItemInFront(i32 number) {
  // ReadStep keeps item numbers between 1 and INT16_MAX, so the cast loses nothing for a written
  // step.
  Item* item = ShownDialog().At(static_cast<i16>(number));
  if (!item) throw StepFailure("there is no such item");
  return *item;
}

// Points have the vertical part first. A place from 10 to 30 down and 100 to 180 across gives {20,
// 140}, which is then made global.
Point MiddleOf(const Item& item) {
  const Rect& place = item.Place();
  return ToGlobal(ShownDialog().port, {static_cast<i16>((place.top + place.bottom) / 2),
                                       static_cast<i16>((place.left + place.right) / 2)});
}

Gesture GestureAt(Event::Kind kind, Point where, u16 modifiers, u32 message = 0) {
  return {{kind, message, 0, where, modifiers, nullptr}};
}

Inputs Click(const Item& item, u16 modifiers, Choice choice) {
  Gesture down = GestureAt(Event::kMouseDown, MiddleOf(item), modifiers);
  down.choice = std::move(choice);
  return {{down}, {GestureAt(Event::kMouseUp, MiddleOf(item), modifiers)}};
}

Inputs Drag(const Item& item, u16 modifiers, std::string_view way) {
  // Without a comma the second part is empty and is no number, so the step is refused below.
  // "12,-5" goes 12 to the right and 5 up.
  const std::size_t comma = std::min(way.find(','), way.size());
  const auto right = WholeNumber(way.substr(0, comma));
  const auto down = WholeNumber(way.substr(std::min(comma + 1, way.size())));
  if (!right || !down) throw StepFailure("a user item is dragged by RIGHT,DOWN");
  const Point from = MiddleOf(item);
  // Added in i64, so that a long distance cannot overflow before it is brought into the range of
  // i16.
  const Point to{Saturate<i16>(i64{from.v} + *down), Saturate<i16>(i64{from.h} + *right)};
  return {{GestureAt(Event::kMouseDown, from, modifiers)},
          {GestureAt(Event::kNone, to, modifiers)},
          {GestureAt(Event::kMouseUp, to, modifiers)}};
}

Inputs Type(std::string_view characters, u16 modifiers, u32 code = 0) {
  Inputs inputs;
  for (const char character : characters) {
    // Pauses stand only between characters: "ab" gives a key, a pause and a key.
    if (!inputs.empty()) inputs.emplace_back().what = Pause{1};
    // The key's code lies above the character: Space, with code 49 and character 32, gives 0x3120.
    // The cast keeps a negative char from filling the bits of the code.
    inputs.emplace_back().what = GestureAt(Event::kKeyDown, inputQueue.IdleEvent().where, modifiers,
                                           code << 8 | static_cast<u8>(character));
  }
  return inputs;
}

// A click, which the dialog may refuse or answer with a text of its own; then typing over all of
// it.
Inputs Fill(const Item& field, const Step& step) {
  Inputs inputs = Click(field, 0, {});
  inputs.emplace_back().what = Pause{1};
  // The step is captured by value, since the plan runs after this call has returned. The focus can
  // be checked only then, when the click has been handled.
  inputs.emplace_back().what = Plan([step] {
    if (ShownDialog().focus != step.number) throw StepFailure("the field does not take the focus");
    ItemInFront(step.number).Select(0, kEndOfText);
    return Type(step.value->empty() ? std::string(1, kKeyBackspace) : *step.value, step.modifiers);
  });
  return inputs;
}

i16 SliderValue(const Item& slider, std::string_view text) {
  const auto value = WholeNumber(text);
  // Text that is no number compares below the minimum, so it gets the same message as a value out
  // of range.
  if (value >= slider.minimum && value <= slider.maximum) return static_cast<i16>(*value);
  throw StepFailure("the slider goes from " + std::to_string(slider.minimum) + " to " +
                    std::to_string(slider.maximum));
}

// "#3" chooses by the number 3, but "#x" has no number after the mark and is taken as the text
// itself.
Choice EntryChoice(const std::string& text) {
  const auto number = text.starts_with('#') ? WholeNumber(text.substr(1)) : std::nullopt;
  return number ? Choice(Saturate<i16>(*number)) : Choice(text);
}

Inputs UseItem(const Step& step) {
  const Item& item = ItemInFront(step.number);
  if (!item.IsVisible()) throw StepFailure("the item is hidden");
  if (item.IsDimmed()) throw StepFailure("the item is dimmed");
  if (!item.IsUsable()) throw StepFailure("a box cannot be clicked");
  // Without a value any usable item is just clicked; with one, the shape decides what the value
  // means.
  if (!step.value) return Click(item, step.modifiers, {});
  if (item.shape == Shape::kPopup) return Click(item, step.modifiers, EntryChoice(*step.value));
  if (item.shape == Shape::kSlider)
    return Click(item, step.modifiers, SliderValue(item, *step.value));
  if (item.shape == Shape::kField) return Fill(item, step);
  if (item.shape == Shape::kUser) return Drag(item, step.modifiers, *step.value);
  throw StepFailure("the item takes no value");
}

Inputs GesturesOf(const Step& step) {
  NativeWindow* const native = FrontNativeWindow();
  // A native window attached while 2 dialogs were open gets the steps as long as no more than 2
  // are open. A third has opened since, so it gets them instead.
  if (native && OpenDialogs().size() <= native->dialogsBehind) return DoNativeStep(*native, step);
  if (step.kind == Step::kItem) return UseItem(step);
  // Called for its check alone: keys need a shown dialog too.
  ShownDialog();
  if (step.kind == Step::kKeys) return Type(*step.value, step.modifiers, step.number);
  return {{GestureAt(Event::kNone, inputQueue.IdleEvent().where, step.modifiers)}};
}

RGBColour ColourOf(i32 rgb) {
  // Multiplying by 0x101 repeats the byte, so 0x80 becomes 0x8080 and 0xFF reaches the full
  // 0xFFFF.
  const auto widen = [rgb](int shift) { return static_cast<u16>((rgb >> shift & 0xFF) * 0x101); };
  return {widen(16), widen(8), widen(0)};
}

}  // namespace

void PostSteps(std::string_view text, std::optional<Looker> looker) {
  // The whole text is read before the first step is posted, so a mistake in the last word leaves
  // the queue as it was.
  for (const Step& step : ReadSteps(text)) {
    if (step.kind == Step::kWait) {
      inputQueue.PostPause(step.number);
    } else if (step.kind == Step::kColour) {
      inputQueue.PostColour(ColourOf(step.number));
    } else {
      // When the queue is over, the modifiers are also passed on at once, not just through the
      // plan.
      if (step.kind == Step::kHold && inputQueue.IsOver()) inputQueue.HoldKeys(step.modifiers);
      // The look goes in ahead of the step, so it comes before the step's plan. Waits and colours
      // get none.
      if (looker) inputQueue.PostStep({*looker, step.text});
      inputQueue.PostStep({Plan([step] { return GesturesOf(step); }), step.text});
    }
  }
}

void PostHit(i16 item, Choice choice) {
  // The item is looked up when the plan runs, so it need not exist yet when the hit is posted.
  inputQueue.PostStep({Plan([=] { return Click(ItemInFront(item), 0, choice); }),
                       "a hit on item " + std::to_string(item)});
}
