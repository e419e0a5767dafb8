#pragma once

#include <optional>
#include <string>
#include <vector>

#include "support/status.h"

// The words in which a dialog's rules are written, without a host: what items show of a working
// copy, and what a hit makes of it. dialog_runner.h runs them.

// What is left out stays as the resource or the user has it.
struct ItemState {
  i16 item;
  std::optional<int> value = {};  // 0 or 1 of a check box or radio button; a pop-up's entry, from 1
  std::optional<std::string> text = {};  // of a control its title; of a user item what it draws
  std::optional<std::vector<std::string>> entries = {};  // of a pop-up, which needs a menu resource
  std::optional<std::vector<int>> dimmedEntries = {};    // of a pop-up; the others can be chosen
  i16 title = 0;  // of a user item that is the frame of a group: the item that lies on its line
  bool dimmed = false, hidden = false;
  int right = 0, down = 0;  // from its place in the resource

  bool operator==(const ItemState&) const = default;
};
using ItemStates = std::vector<ItemState>;

inline void Append(ItemStates& states, const ItemStates& more) {
  states.insert(states.end(), more.begin(), more.end());
}

// What the user did: never Cancel, of a field only that its text has changed, and of a pop-up only
// that an entry is chosen.
struct Hit {
  i16 item;
  int value = 0;  // that the control is to have: a check box's other one, a radio button's 1
  std::string text = {};  // of a field, or of the entry chosen
};

// What follows a hit; {} goes on, and after OK ends the dialog.
struct Reaction {
  bool refused = false;       // beeps and stays open
  i16 select = 0;             // this field gets the focus, with its text selected
  Status failure = kSuccess;  // ends the dialog with it

  bool operator==(const Reaction&) const = default;
};
