/*
 * Holds posted input in order and lets time pass only as its consumers ask for more. Pauses hold
 * back what follows, plans are unfolded into their parts when they are reached, and lookers wait
 * for their turn at the front. Taking an event updates the mouse, modifiers and button that idle
 * events and ButtonHeld report. The first failure is kept, and End reports it with whatever was
 * left over.
 */
#include "standin/dialogs/input_queue.h"

#include <algorithm>

#include "standin/system/clock.h"

namespace {

// A pause or a release behind the end of a dialog is nobody's mistake.
bool IsMissed(const Input& input) {
  const Gesture* gesture = std::get_if<Gesture>(&input.what);
  return gesture ? gesture->event.kind != Event::kMouseUp
                 : !std::holds_alternative<Pause>(input.what);
}

}  // namespace

void InputQueue::Post(const Event& event) {
  // The gap between two times becomes a pause: events at 100 and 130 are 30 ticks apart. With an
  // empty queue there is nothing to keep a distance from.
  if (!inputs_.empty() && event.when > lastPosted_) PostPause(event.when - lastPosted_);
  lastPosted_ = event.when;
  inputs_.push_back({Gesture{event}, "an event"});
}

void InputQueue::PostStep(Input input) {
  // Lookers are skipped, so that one posted between a pause and its step does not add another
  // tick.
  const auto last = std::find_if(inputs_.rbegin(), inputs_.rend(), [](const Input& posted) {
    return !std::holds_alternative<Looker>(posted.what);
  });
  if (last == inputs_.rend() || !std::holds_alternative<Pause>(last->what)) PostPause(1);
  inputs_.push_back(std::move(input));
}

template <class T>
T* InputQueue::Front() {
  // Gives null once input has stopped, which halts every caller that goes by the front.
  return inputs_.empty() || IsStopped() ? nullptr : std::get_if<T>(&inputs_.front().what);
}

// A pause stays during its last tick, so that what follows is not there yet.
void InputQueue::DropPassedPauses() {
  while (Front<Pause>() && Front<Pause>()->passed == Front<Pause>()->ticks) inputs_.pop_front();
}

void InputQueue::Unfold(std::size_t index) {
  // Moved out first, because its parts take its place in the queue: a plan at 2 with three parts
  // fills 2, 3 and 4, each under the plan's step.
  const Input planned = std::move(inputs_[index]);
  inputs_.erase(inputs_.begin() + index);
  try {
    for (const Input& part : std::get<Plan>(planned.what)())
      inputs_.insert(inputs_.begin() + index++, {part.what, planned.step});
  } catch (const StepFailure& failure) {
    // Fail names the current step, and that has to be the plan's, not the one of the last event
    // taken.
    step_ = planned.step;
    Fail(failure.what());
  }
}

std::optional<std::size_t> InputQueue::Find(u16 mask) {
  for (std::size_t index = 0; index < inputs_.size() && !IsStopped();) {
    const auto& what = inputs_[index].what;
    if (std::holds_alternative<Plan>(what)) {
      Unfold(index);
      // Unfolding has changed the queue, so what is no longer valid, and the same index now holds
      // the first part.
      continue;
    }
    // A pause of 0 ticks hides nothing, so what follows it can be found together with what stands
    // before it.
    if (const Pause* pause = std::get_if<Pause>(&what); pause && pause->ticks > 0) break;
    const Gesture* gesture = std::get_if<Gesture>(&what);
    // The mask has 16 bits, one for each kind: kind 3 is wanted if bit 3 is set.
    if (gesture && gesture->event.kind < 16 && (mask >> gesture->event.kind & 1)) return index;
    ++index;
  }
  return std::nullopt;
}

Event InputQueue::TakeAt(std::size_t index) {
  Gesture gesture = std::get<Gesture>(std::move(inputs_[index].what));
  step_ = std::move(inputs_[index].step);
  inputs_.erase(inputs_.begin() + index);
  Event& event = gesture.event;
  // The event tells the time at which it is taken, not the one it was posted with.
  event.when = tickClock.Now();
  modifiers_ = event.modifiers;
  mouse_ = event.where;
  if (event.kind == Event::kMouseDown) choice_ = std::move(gesture.choice);
  if (event.kind == Event::kMouseDown || event.kind == Event::kMouseUp)
    buttonDown_ = event.kind == Event::kMouseDown;
  return event;
}

std::optional<Event> InputQueue::Peek(u16 mask) {
  const auto index = Find(mask);
  return index ? std::optional(std::get<Gesture>(inputs_[*index].what).event) : std::nullopt;
}

std::optional<Event> InputQueue::Take(u16 mask) {
  DropPassedPauses();
  const auto index = Find(mask);
  return index ? std::optional(TakeAt(*index)) : std::nullopt;
}

Event InputQueue::Next() {
  DropPassedPauses();
  while (Front<Plan>()) Unfold(0);
  if (Front<Gesture>()) return TakeAt(0);
  // The count and the clock move on together. A pause of 3 gives three idle events, and the fourth
  // call drops it and takes what follows.
  if (Pause* pause = Front<Pause>()) ++pause->passed;
  tickClock.Wait(1);
  return IdleEvent();
}

std::optional<Looker> InputQueue::TakeLooker() {
  DropPassedPauses();
  if (!Front<Looker>()) return std::nullopt;
  const Looker looker = *Front<Looker>();
  inputs_.pop_front();
  return looker;
}

bool InputQueue::ButtonHeld() {
  if (!buttonDown_) return false;
  DropPassedPauses();
  const Gesture* next = Front<Gesture>();
  // Each question moves the input on by one event or tick, so a loop that waits for the release
  // does reach it.
  if (Front<Pause>() ||
      (next && (next->event.kind == Event::kNone || next->event.kind == Event::kMouseUp)))
    Next();
  else
    buttonDown_ = false;  // no release was posted, and nobody shall wait for one
  return buttonDown_;
}

std::optional<RGBColour> InputQueue::TakeColour() {
  if (colours_.empty()) return std::nullopt;
  const RGBColour colour = colours_.front();
  colours_.pop_front();
  return colour;
}

Event InputQueue::IdleEvent() const {
  return {Event::kNone, 0, tickClock.Now(), mouse_, modifiers_, nullptr};
}

void InputQueue::Fail(const std::string& reason) {
  // Later reasons are dropped, since the first failure has already stopped the input.
  if (failure_.empty()) failure_ = step_ + ": " + reason;
}

bool InputQueue::IsOver() {
  DropPassedPauses();
  return inputs_.empty() || !failure_.empty();
}

i32 InputQueue::End(std::string& first) {
  // Leaves a fresh queue behind, with mouse, modifiers and times reset as well.
  const InputQueue ended = std::exchange(*this, {});
  const auto missed = std::ranges::find_if(ended.inputs_, IsMissed);
  first = !ended.failure_.empty()         ? ended.failure_
          : !ended.colours_.empty()       ? "nobody asked for a colour"
          : missed != ended.inputs_.end() ? missed->step + ": no dialog was open to take it"
                                          : "";
  // One failure, two events nobody took and one unused colour make 4, while the text names the
  // failure alone.
  return static_cast<i32>(!ended.failure_.empty() + std::ranges::count_if(ended.inputs_, IsMissed) +
                          ended.colours_.size());
}
