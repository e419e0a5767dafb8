#pragma once

#include <algorithm>
#include <array>

#include "support/types.h"

// What the entries of a pop-up stand for. They count from 1.
template <class Value, i16 Count>
struct PopupValues {
  std::array<Value, Count> values;

  // 0 for a value that has no entry: the pop-up then shows none.
  constexpr i16 EntryOf(const Value& value) const {
    const auto found = std::ranges::find(values, value);
    return static_cast<i16>(found == values.end() ? 0 : found - values.begin() + 1);
  }
  constexpr bool Has(const Value& value) const { return EntryOf(value) != 0; }
  constexpr const Value& At(int entry) const {
    return values[std::clamp<int>(entry, 1, Count) - 1];
  }
};
