#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

#include "host/events.h"

// Ticks in which the user does nothing. What lies between two pauses is there together.
struct Pause {
  u32 ticks = 0, passed = 0;
};

// What a click is to give its control: nothing new, a value, or a pop-up's entry of that text.
using Choice = std::variant<std::monostate, i16, std::string>;

struct Gesture {
  Event event;
  std::optional<Choice> choice = std::nullopt;  // without one a slider follows the mouse
};

// Somebody who looks at the dialog between two events.
struct Looker {
  void (*look)(Dialog dialog, void* refCon);
  void* refCon;
};

// A step that becomes gestures when its turn comes. It throws StepFailure when it can't be done.
struct Input;
using Plan = std::function<std::vector<Input>()>;
struct StepFailure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Input {
  std::variant<Pause, Gesture, Looker, Plan> what;
  std::string step = {};  // of which it is a part, for messages
};

// All that the user will do, in its order, and the state of mouse and keys so far.
class InputQueue {
 public:
  // Comes as many ticks after the event posted before it as its `when` is later.
  void Post(const Event& event);
  // Comes a tick after what is there, unless a pause was posted in between.
  void PostStep(Input input);
  void PostPause(u32 ticks) { inputs_.emplace_back().what = Pause{ticks}; }
  void PostColour(RGBColour colour) { colours_.push_back(colour); }

  // The first event of these kinds that is there now.
  std::optional<Event> Peek(u16 mask);
  std::optional<Event> Take(u16 mask);
  // The event whose turn it is; in a pause, or with nothing left, an idle one, and a tick passes.
  Event Next();
  // Somebody whose turn it is. Ask for them before Next.
  std::optional<Looker> TakeLooker();
  // Moves on to the mouse's next place, or lets a tick pass.
  bool ButtonHeld();

  std::optional<Choice> TakeChoice() { return std::exchange(choice_, std::nullopt); }
  std::optional<RGBColour> TakeColour();

  Event IdleEvent() const;  // with the mouse, and the keys held, as the last event left them
  void HoldKeys(u16 modifiers) { modifiers_ = modifiers; }

  // Meanwhile nothing comes out, and nothing is lost.
  void HoldBack(bool on) { heldBack_ = on; }

  // After the step taken last has failed, nothing more comes out.
  void Fail(const std::string& reason);
  bool IsOver();
  // Forgets everything. Answers how much failed or was left, and tells of the first.
  i32 End(std::string& first);

 private:
  bool IsStopped() const { return heldBack_ || !failure_.empty(); }
  template <class T>
  T* Front();
  void DropPassedPauses();
  void Unfold(std::size_t index);
  std::optional<std::size_t> Find(u16 mask);
  Event TakeAt(std::size_t index);

  std::deque<Input> inputs_;
  std::deque<RGBColour> colours_;
  u32 lastPosted_ = 0;

  std::string step_, failure_;
  std::optional<Choice> choice_;
  Point mouse_{};
  u16 modifiers_ = 0;
  bool buttonDown_ = false, heldBack_ = false;
};

inline InputQueue inputQueue;
