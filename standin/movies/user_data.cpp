/*
 * Walks a flat run of atoms to count and find items, and rebuilds the whole run to change one.
 * Every change ends in SetItem, which builds the new run aside and then replaces the bytes, so
 * views that Item gave before must not be used after it.
 */
#include "standin/movies/user_data.h"

#include "support/atoms.h"

i32 UserDataRecord::Count(FourCC type) const {
  i32 count = 0;
  for (AtomWalker items(bytes); items.Next(type);) ++count;
  return count;
}

std::optional<std::span<const u8>> UserDataRecord::Item(FourCC type, i32 index) const {
  i32 seen = 0;
  for (AtomWalker items(bytes); const auto item = items.Next(type);)
    if (++seen == index) return item->data;
  return std::nullopt;
}

Status UserDataRecord::SetItem(FourCC type, i32 index, std::span<const u8> data) {
  if (index < 1 || index > Count(type) + 1) return kBadParameter;
  AtomBuilder changed;
  i32 seen = 0;
  for (AtomWalker items(bytes); const auto item = items.Next();)
    changed.Add(item->type, item->type == type && ++seen == index ? data : item->data);
  // Index 3 with two items of the type matches none in the loop, so the data goes behind all
  // items.
  if (index > seen) changed.Add(type, data);
  bytes = changed.Bytes();
  return kSuccess;
}

Status UserDataRecord::SetText(FourCC type, i32 index, i16 region, std::span<const u8> text) {
  if (text.size() > UINT16_MAX) return kBadParameter;
  AtomBuilder texts;
  const auto append = [&texts](i16 ofRegion, std::span<const u8> characters) {
    texts.Append(static_cast<u16>(characters.size()));
    texts.Append(ofRegion);
    texts.Append(characters);
  };
  // A missing item reads as empty. The round that runs out of bytes clears Ok, so a text that is
  // cut short is dropped.
  for (ByteReader old(Item(type, index).value_or(std::span<const u8>())); old.Ok();) {
    const u16 length = old.Big<u16>();
    const i16 oldRegion = old.Big<i16>();
    const std::span<const u8> characters = old.Take(length);
    if (old.Ok() && oldRegion != region) append(oldRegion, characters);
  }
  append(region, text);
  return SetItem(type, index, texts.Bytes());
}
