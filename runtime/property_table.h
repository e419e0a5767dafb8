#pragma once

#include <cstring>
#include <ranges>

#include "host/component_calls.h"

// A component's properties (selectors -11 to -13) are a table of Property rows. Which error a size
// or a flag brings, and in which order they are checked, is each component's own.

// The row, or null. A table with more columns has rows that derive from Property.
template <std::ranges::range Table>
auto FindProperty(const Table& table, FourCC propertyClass, FourCC id)
    -> const std::ranges::range_value_t<Table>* {
  for (const auto& row : table)
    if (row.propertyClass == propertyClass && row.id == id) return &row;
  return nullptr;
}

// The answer to selector -11; each pointer may be null. Where size or flags depend on the
// instance's state, pass a changed copy of the row.
inline void DescribeProperty(const Property& property, FourCC* type, u32* size, u32* flags) {
  if (type) *type = property.type;
  if (size) *size = property.size;
  if (flags) *flags = property.flags;
}

// Values to and from a client's buffer, which need not be aligned. Its size was checked before.
template <class Value>
void StorePropertyValue(void* to, const Value& value) {
  std::memcpy(to, &value, sizeof value);
}

template <class Value>
Value LoadPropertyValue(const void* from) {
  Value value;
  std::memcpy(&value, from, sizeof value);
  return value;
}
