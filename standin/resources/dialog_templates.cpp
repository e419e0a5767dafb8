/*
 * Turns dialogs, item lists, menus and cursors into the bytes of their resources and back. Each
 * BytesOf has a reader that takes the same fields in the same order, so a change to one needs the
 * same change to the other. The readers take fields without checking each one: ByteReader
 * remembers a failure, and IfWhole asks for it once at the end.
 */
#include "standin/resources/dialog_templates.h"

#include <algorithm>
#include <bit>

#include "support/byte_reader.h"

static_assert(std::endian::native == std::endian::little, "these resources are in native order");

namespace {

// Indexed by Shape, so it must keep the order of that enum. A search for kControlItem finds the
// first of three, kPopup, which TakeItem then corrects.
constexpr i16 kKindOfShape[] = {kUserItem,        kButtonItem,     kCheckBoxItem,
                                kRadioButtonItem, kControlItem,    kControlItem,
                                kControlItem,     kStaticTextItem, kEditTextItem};

// The low byte comes first: 300 becomes 44, 1.
void PutShorts(std::vector<u8>& bytes, std::initializer_list<i16> values) {
  for (const i16 value : values) {
    bytes.push_back(static_cast<u8>(value));
    bytes.push_back(static_cast<u8>(value >> 8));
  }
}

void PutRect(std::vector<u8>& bytes, const Rect& rect) {
  PutShorts(bytes, {rect.top, rect.left, rect.bottom, rect.right});
}

// The length has one byte, so callers must keep texts to 255 characters.
void PutText(std::vector<u8>& bytes, std::string_view text) {
  bytes.push_back(static_cast<u8>(text.size()));
  for (const char character : text) bytes.push_back(static_cast<u8>(character));
}

Rect TakeRect(ByteReader& reader) {
  // Braces evaluate from left to right, which the order of the reads depends on; the arguments of
  // a call in parentheses would have no such order.
  return {reader.Little<i16>(), reader.Little<i16>(), reader.Little<i16>(), reader.Little<i16>()};
}

std::string TakeText(ByteReader& reader) {
  const std::span<const u8> characters = reader.Take(reader.Little<u8>());
  return {characters.begin(), characters.end()};
}

std::optional<ItemTemplate> TakeItem(ByteReader& reader) {
  const i16 kind = reader.Little<i16>();
  // The disabled bit is masked out for the search and kept apart in the item.
  const auto found = std::ranges::find(kKindOfShape, kind & ~kItemDisabled);
  if (found == std::end(kKindOfShape)) return std::nullopt;
  ItemTemplate item;
  item.shape = static_cast<Shape>(found - std::begin(kKindOfShape));
  item.disabled = kind & kItemDisabled;
  item.bounds = TakeRect(reader);
  for (i16* number : {&item.menuId, &item.value, &item.minimum, &item.maximum})
    *number = reader.Little<i16>();
  item.text = TakeText(reader);
  // Items begin at even offsets, counted from the beginning of the list; this passes the zero that
  // BytesOf puts behind a text that ends at an odd one.
  reader.Skip(reader.Position() % 2);
  // Without a menu id the range decides: 0 to 1024 is a slider, 0 to 0 a box.
  if (*found == kControlItem && item.menuId == 0)
    item.shape = item.maximum > item.minimum ? Shape::kSlider : Shape::kBox;
  return item;
}

// The reader comes by reference and is asked in the body, after the reads that made the value,
// even where those stand in the same call.
template <class T>
std::optional<T> IfWhole(const ByteReader& reader, T value) {
  return reader.Ok() ? std::optional(std::move(value)) : std::nullopt;
}

}  // namespace

i16 ItemTemplate::Kind() const {
  return kKindOfShape[static_cast<int>(shape)] | (disabled ? kItemDisabled : 0);
}

std::vector<u8> BytesOf(const std::vector<ItemTemplate>& items) {
  std::vector<u8> bytes;
  PutShorts(bytes, {static_cast<i16>(items.size())});
  for (const ItemTemplate& item : items) {
    PutShorts(bytes, {item.Kind()});
    PutRect(bytes, item.bounds);
    PutShorts(bytes, {item.menuId, item.value, item.minimum, item.maximum});
    PutText(bytes, item.text);
    // In the first item an empty text ends at offset 2 + 18 + 1 = 21, so one zero brings the next
    // item to 22.
    if (bytes.size() % 2 != 0) bytes.push_back(0);
  }
  return bytes;
}

std::optional<std::vector<ItemTemplate>> ItemsIn(std::span<const u8> bytes) {
  ByteReader reader(bytes);
  std::vector<ItemTemplate> items;
  // A count of 0 or less gives an empty list. A failed read ends the loop early, however large the
  // count.
  for (i16 count = reader.Little<i16>(); count > 0 && reader.Ok(); --count) {
    const std::optional<ItemTemplate> item = TakeItem(reader);
    if (!item) return std::nullopt;
    items.push_back(*item);
  }
  return IfWhole(reader, std::move(items));
}

std::vector<u8> BytesOf(const DialogTemplate& dialog) {
  std::vector<u8> bytes;
  PutRect(bytes, dialog.bounds);
  PutShorts(bytes, {dialog.itemsId});
  PutText(bytes, dialog.title);
  return bytes;
}

std::optional<DialogTemplate> DialogIn(std::span<const u8> bytes) {
  ByteReader reader(bytes);
  return IfWhole(reader, DialogTemplate{TakeRect(reader), reader.Little<i16>(), TakeText(reader)});
}

std::vector<u8> BytesOf(const std::vector<MenuEntry>& entries) {
  std::vector<u8> bytes;
  PutShorts(bytes, {static_cast<i16>(entries.size())});
  for (const MenuEntry& entry : entries) {
    bytes.push_back(entry.enabled);
    PutText(bytes, entry.text);
  }
  return bytes;
}

std::optional<std::vector<MenuEntry>> MenuIn(std::span<const u8> bytes) {
  ByteReader reader(bytes);
  std::vector<MenuEntry> entries;
  for (i16 count = reader.Little<i16>(); count > 0 && reader.Ok(); --count) {
    // Read before the entry is put together, since the flag comes first in the bytes but second in
    // MenuEntry.
    const bool enabled = reader.Little<u8>() != 0;
    entries.push_back({TakeText(reader), enabled});
  }
  return IfWhole(reader, std::move(entries));
}

std::vector<u8> BytesOf(const CursorTemplate& cursor) {
  std::vector<u8> bytes;
  PutShorts(bytes, {cursor.id, cursor.hotSpot.v, cursor.hotSpot.h});
  for (const std::string& row : cursor.rows) PutText(bytes, row);
  return bytes;
}

// The rows have no count: they go on to the end of the bytes, so nothing may follow them.
std::optional<CursorTemplate> CursorIn(std::span<const u8> bytes) {
  ByteReader reader(bytes);
  CursorTemplate cursor{reader.Little<i16>(), {reader.Little<i16>(), reader.Little<i16>()}, {}};
  while (reader.Ok() && !reader.AtEnd()) cursor.rows.push_back(TakeText(reader));
  return IfWhole(reader, std::move(cursor));
}
