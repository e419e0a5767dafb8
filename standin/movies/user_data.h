#pragma once

#include <optional>
#include <span>
#include <vector>

#include "support/status.h"

// User data in its flat form: an atom for each item. Bytes that are no item stay as they came until
// an item changes. Indexes count the items of one type, from 1.
struct UserDataRecord {
  std::vector<u8> bytes;

  i32 Count(FourCC type) const;
  std::optional<std::span<const u8>> Item(FourCC type, i32 index) const;

  // Replace the item, or with the index behind the last one add it; kBadParameter for other
  // indexes.
  Status SetItem(FourCC type, i32 index, std::span<const u8> data);
  // A text item holds, for each region, a big-endian u16 length, the i16 region and the characters.
  Status SetText(FourCC type, i32 index, i16 region, std::span<const u8> text);
};
