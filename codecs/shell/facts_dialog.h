#pragma once

#include <span>
#include <string>

#include "host/types.h"
#include "support/status.h"

// What an item of a dialog without choices reads: an entry of a string list, and a text behind it.
struct Fact {
  i16 item;
  i16 entry;  // 0 = none
  std::string suffix = {};
};

// The dialog and its string list have the same id. Return and Escape both close it.
Status RunFactsDialog(Instance self, i16 id, std::span<const Fact> facts);
