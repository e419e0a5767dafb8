#pragma once

#include <optional>
#include <string>
#include <vector>

#include "support/types.h"

// The characters of the two arrow keys that only native windows have a use for.
constexpr char kKeyArrowUp = 30, kKeyArrowDown = 31;

// One thing that a user does, as it is written (kStepsHelp in standin/dialog_orders.h).
struct Step {
  enum Kind { kItem, kKeys, kHold, kWait, kColour };

  std::string text;  // all of it, without quotation marks
  Kind kind = kItem;
  u16 modifiers = 0;
  i32 number =
      0;  // the item, the ticks, the colour as 0xRRGGBB, or the code of a key that has a name
  std::optional<std::string> value = std::nullopt;  // what an item gets; the characters of keys
};

// Nothing unless the whole text is that number.
std::optional<i32> WholeNumber(std::string_view text, int base = 10);

// Throws StepFailure for what is no step.
std::vector<Step> ReadSteps(std::string_view text);
