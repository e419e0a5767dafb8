#pragma once

#include <array>
#include <string>
#include <string_view>

#include "host/keelwork.h"

namespace stdaudio {

using Text = std::u16string;

// Empty for what is no string.
Text TextOfString(KWObject string);
inline Text TextOfAscii(std::string_view ascii) { return {ascii.begin(), ascii.end()}; }
// With '?' for every other character.
std::string AsciiOf(Text text);
// The pattern with the value for each "^0".
Text Filled(Text pattern, const Text& value);

struct DialogTexts {
  Text depthLabel, depthUnit, recommendedRate;
  Text titlePattern, labelPattern;
  Text qualityTitle, qualityName;
  std::array<Text, 5> qualities;
  Text play, stop;
};

// From the resource files that are open.
Status ReadDialogTexts(DialogTexts& texts);

}  // namespace stdaudio
