#pragma once

#include <cstring>
#include <ranges>

#include "support/types.h"

// A component's properties (selectors -11 to -13) are a table of these. Which error a size or a
// flag brings, and in which order they are checked, is each component's own.

// Also an entry of the list that the property 'pnfo' 'list' answers.
struct Property {
  enum Flag : u32 {
    kSettableLater = 0x1,
    kSettable = 0x2,
    kReadableLater = 0x4,
    kReadable = 0x8,
    kCallerReleases = 0x20,
    kKeelworkObject = 0x40,
    kAnnounced = 0x100,  // to listeners
    kReadWrite = kReadable | kSettable,
  };

  FourCC propertyClass, id, type;
  u32 size, flags;
};
static_assert(sizeof(Property) == 20);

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
