/*
 * Answers questions about sound formats from their codes and stored atoms alone, and turns rates
 * to and from text.
 */
#include "settings/sound_formats.h"

#include <algorithm>
#include <charconv>

#include "dialogs/number_text.h"
#include "support/atoms.h"

namespace settings {

bool TakesCodecSettings(FourCC format) {
  constexpr FourCC without[] = {0, 'ima4', 'KOV3', 'KOV6', 'ulaw', 'alaw'};
  return !IsUncompressedSound(format) && std::ranges::count(without, format) == 0;
}

bool CodecSettingsFit(std::span<const u8> atoms, FourCC format) {
  if (!TakesCodecSettings(format)) return false;
  AtomWalker walker(atoms);
  // The first 'frma' of the right size decides; without one the settings are taken to fit.
  while (const auto named = walker.Next('frma'))
    if (named->data.size() == sizeof format) return LoadBig<FourCC>(named->data.data()) == format;
  return true;
}

std::string KilohertzText(u32 rate) {
  constexpr u32 highest = 65535u << 16;
  // 44100 << 16 gives 2890137 here, which is 44.1 in 16.16.
  return FixedToText(std::min(rate, highest) / 1000);
}

f64 TypedHertz(std::string number) {
  std::ranges::replace(number, ',', '.');
  // from_chars takes no leading plus or blank.
  number.erase(number.find_last_not_of(' ') + 1).erase(0, number.find_first_not_of(" +"));
  number += "e3";  // makes 22.05 exactly 22050
  f64 hertz = 0;
  const char* const end = number.data() + number.size();
  // Text left over, as in "22 kHz", gives 0.
  return std::from_chars(number.data(), end, hertz).ptr == end ? hertz : 0;
}

}  // namespace settings
