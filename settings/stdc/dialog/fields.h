#pragma once

#include "settings/stdc/dialog/choices.h"

// From numbers to the texts of the three fields, and from all choices back to settings. A text has
// fewer digits than its number: while it is the one that was made, the number stays as it is.
namespace stdc {

// Empty for 0.
std::string FrameRateText(Fixed frameRate);
std::string KeyFramesText(u32 keyFrameRate);
std::string DataRateText(u32 bytesPerSecond, u32 flags);

LimitKind LimitKindOf(const HardRecord& hard);

// Nothing for a text that OK refuses.
std::optional<u32> KeyFrameRateIn(const Choices& choices);
std::optional<u32> DataRateIn(const Choices& choices);

struct Collected {
  Values values;         // a field that is refused gives its last valid number
  i16 refusedField = 0;  // the first
};
Collected Collect(const Choices& choices);

// Makes the numbers of the fields in use the last valid ones.
void KeepNumbers(Choices& choices, const Values& collected);

}  // namespace stdc
