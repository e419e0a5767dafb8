#pragma once

#include <array>

#include "support/types.h"

// Frame numbers and their labels, hours:minutes:seconds:frames.
namespace timecode {

struct Counting {
  u8 framesPerSecond;  // the nominal number, above 0
  bool dropsFrames;    // the labels :00 and :01 of every minute but each tenth are left out
  bool wraps = false;  // at 24 hours
  bool allowsNegative = false;
};

struct Label {
  bool negative = false;
  i64 hours = 0;
  i32 minutes = 0, seconds = 0, frames = 0;

  bool operator==(const Label&) const = default;
};

// Parts may be larger than their places allow, or below 0. A label that is left out counts as the
// one before it.
i64 FrameOf(const Label& label, const Counting& counting);

// Hours go on without end.
Label LabelOf(i64 frame, const Counting& counting);

// As a clock shows it: where that wraps and has no sign, frame -1 is the last of the day.
Label ShownLabelOf(i64 frame, const Counting& counting);

// As "-01:02:03;04", with a space for no sign and ':' without dropped frames.
std::array<char, 12> TextOf(const Label& label, bool dropsFrames);

}  // namespace timecode
