#pragma once

#include <string>

#include "host/length_prefixed.h"
#include "host/resources.h"

// An entry, from 1, of a string list in the open resource files; empty when there is none.
inline std::string ResourceText(i16 list, i16 index) {
  u8 text[kTextFieldSize];
  HostGetIndexedString(text, list, index);
  return std::string(TextOf(text));
}
