#pragma once

#include <algorithm>
#include <string_view>

#include "host/types.h"

// The host's texts begin with their length in a byte.

inline std::string_view TextOf(PString text) {
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

// Writes a text into a field, cut to what the field holds.
template <std::size_t N>
void StoreText(std::string_view text, u8 (&field)[N]) {
  static_assert(N <= 256);
  field[0] = static_cast<u8>(std::min(text.size(), N - 1));
  std::copy_n(text.begin(), field[0], field + 1);
}
