#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "support/types.h"

// What a movie keeps of a timecode track besides its samples.
namespace timecode {

// A 'tmcd' description: the common header of 16 bytes, a word, the definition, and perhaps the
// name of the source as big-endian user data.
constexpr std::size_t kDefinitionOffset = 20, kDescriptionSize = 34;

// Turns its words between stored and native order; false, and nothing done, when it is too short.
bool SwapDescription(std::span<u8> description);

// The user data of a native description, as many items as lie within it; empty for none, nothing
// when not even the first does.
std::optional<std::span<const u8>> SourceNameOf(std::span<const u8> description);
// The description must be whole.
std::vector<u8> WithSourceName(std::span<const u8> description, std::span<const u8> userData);

// The contents of a 'tcmi' atom.
struct Display {
  using Colour = std::array<u16, 3>;

  i16 flags = 0;
  i16 font = 0, face = 0, size = 12;
  u16 pad = 0;
  Colour foreground{0, 0, 0}, background{0xFFFF, 0xFFFF, 0xFFFF};
  std::string fontName = {};  // of up to 255 letters; empty when it is not known

  bool operator==(const Display&) const = default;
};

// Nothing for another atom, or a short one.
std::optional<Display> ReadDisplayAtom(std::span<const u8> atom);
std::vector<u8> DisplayAtomOf(const Display& display);

}  // namespace timecode
