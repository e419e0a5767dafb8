#pragma once

#include <span>
#include <string_view>

#include "host/events.h"

// Parts of dialog filters. Each answers as a DialogFilterProc does.

constexpr std::string_view kDigits = "0123456789", kDigitsAndPoints = "0123456789.,";

// Swallows with a beep each printable ASCII character that is not allowed, but with the command
// key.
bool RefuseOtherCharacters(std::string_view allowed, const Event& event, i16* item);

struct Shortcut {
  char letter;  // in lower case
  i16 item;
};
// The command key and a letter hit its item, unless that is dimmed.
bool HitByShortcut(std::span<const Shortcut> shortcuts, Dialog dialog, const Event& event,
                   i16* item);
