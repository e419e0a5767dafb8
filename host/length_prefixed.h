#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "host/types.h"

// The host's texts begin with their length in a byte.
constexpr std::size_t kTextFieldSize = 256;  // holds the longest

inline std::string_view TextOf(PString text) {
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

// The same of a field whose length byte is not trusted, such as a handle's contents: cut to what
// the field holds.
inline std::string_view TextInField(std::span<const u8> field) {
  return field.empty() ? ""
                       : std::string_view(reinterpret_cast<const char*>(field.data()) + 1,
                                          std::min<std::size_t>(field[0], field.size() - 1));
}

// Writes a text into a field, cut to what the field holds.
inline void StoreText(std::string_view text, std::span<u8> field) {
  field[0] = static_cast<u8>(std::min(text.size(), std::min(field.size(), kTextFieldSize) - 1));
  std::copy_n(text.begin(), field[0], field.begin() + 1);
}
