/*
 * Converts timecode descriptions and display atoms between their stored bytes and the values used
 * in memory. The functions keep no state and work on the bytes they are given. Descriptions are
 * swapped in place, and their source names are read and written in native form; display atoms are
 * parsed and built directly in big-endian order, apart from the pad.
 */
#include "media/timecode/stored_forms.h"

#include <algorithm>

#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace timecode {

bool SwapDescription(std::span<u8> description) {
  if (description.size() < kDescriptionSize) return false;
  // Offset 16 is the word before the definition, and 20, 24 and 28 are its flags, time scale and
  // frame duration. Single bytes follow from 32 on. Reversing twice restores the input, so one
  // function serves both directions.
  for (const std::size_t word : {16, 20, 24, 28})
    std::ranges::reverse(description.subspan(word, 4));
  return true;
}

std::optional<std::span<const u8>> SourceNameOf(std::span<const u8> description) {
  const u32 described = ByteReader(description).Little<u32>();
  if (described <= kDescriptionSize) return std::span<const u8>();
  if (description.size() < kDescriptionSize) return std::nullopt;
  const std::span<const u8> userData =
      description.first(std::min<std::size_t>(described, description.size()))
          .subspan(kDescriptionSize);
  std::size_t end = 0;
  for (ByteReader items(userData); items.Ok(); end = items.Position()) {
    // The size is read from a copy because it counts its own four bytes, which Take must still
    // cover. Items of 12 and 9 bytes move the end to 12, then 21; an incomplete item leaves it
    // where it was.
    const u32 size = ByteReader(items).Big<u32>();
    if (size < sizeof size || items.Take(size).empty()) break;
  }
  return end > 0 ? std::optional(userData.first(end)) : std::nullopt;
}

std::vector<u8> WithSourceName(std::span<const u8> description, std::span<const u8> userData) {
  std::vector<u8> named(kDescriptionSize + userData.size());
  std::ranges::copy(userData,
                    std::ranges::copy(description.first(kDescriptionSize), named.begin()).out);
  // The copied header still has the old size, so the new one is stored last: 34 + 21 gives 55.
  StoreLittle(named.data(), static_cast<u32>(named.size()));
  return named;
}

std::optional<Display> ReadDisplayAtom(std::span<const u8> atom) {
  constexpr i16 kLargestSize = 2000;
  ByteReader reader(atom);
  const u32 size = reader.Big<u32>();
  if (reader.Big<FourCC>() != 'tcmi') return std::nullopt;

  Display display;
  display.flags = static_cast<i16>(reader.Big<u32>());
  display.font = reader.Big<i16>();
  display.face = reader.Big<i16>();
  display.size = std::min(reader.Big<i16>(), kLargestSize);
  display.pad = reader.Little<u16>();
  for (Display::Colour* const colour : {&display.foreground, &display.background})
    for (u16& level : *colour) level = reader.Big<u16>();
  if (!reader.Ok()) return std::nullopt;

  const std::span<const u8> name = reader.Take(reader.Big<u8>());
  // A missing, cut or overlong name does not spoil the atom; the display is returned without one.
  if (reader.Ok() && reader.Position() <= size) display.fontName.assign(name.begin(), name.end());
  return display;
}

std::vector<u8> DisplayAtomOf(const Display& display) {
  constexpr std::size_t kSizeWithoutName = 32;
  const std::string& name = display.fontName;
  // The length byte exists only with a name: "Small" makes 32 + 1 + 5 = 38 bytes.
  std::vector<u8> atom(kSizeWithoutName + (name.empty() ? 0 : 1 + name.size()));
  ByteWriter writer(atom);
  for (const u32 word :
       {static_cast<u32>(atom.size()), u32{'tcmi'}, static_cast<u32>(display.flags)})
    writer.Big(word);
  for (const i16 number : {display.font, display.face, display.size}) writer.Big(number);
  writer.Little(display.pad);
  for (const Display::Colour& colour : {display.foreground, display.background})
    for (const u16 level : colour) writer.Big(level);
  if (!name.empty()) {
    writer.Big(static_cast<u8>(name.size()));
    for (const char letter : name) writer.Big(static_cast<u8>(letter));
  }
  return atom;
}

}  // namespace timecode
