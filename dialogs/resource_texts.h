#pragma once

#include <string>
#include <vector>

#include "host/length_prefixed.h"
#include "host/resources.h"

// An entry, from 1, of a string list in the open resource files; empty when there is none.
inline std::string ResourceText(i16 list, i16 index) {
  u8 text[kTextFieldSize];
  HostGetIndexedString(text, list, index);
  return std::string(TextOf(text));
}

// The entries of such a list, up to the first that is empty.
inline std::vector<std::string> ResourceTexts(i16 list) {
  std::vector<std::string> texts;
  for (i16 index = 1; !texts.emplace_back(ResourceText(list, index)).empty();) ++index;
  texts.pop_back();
  return texts;
}
