/*
 * Turns frame numbers into labels and back. Both directions pass through a place, the number a
 * label would have if none were left out; with dropped frames, the labels skipped so far are added
 * or subtracted. This works on magnitudes, with the sign handled apart, so negative numbers mirror
 * positive ones.
 */
#include "media/timecode/labels.h"

namespace timecode {
namespace {

// Nine of ten minutes drop two labels each.
constexpr u64 kDroppedAMinute = 2, kDroppedInTenMinutes = 18;

// Negates as unsigned, so that even the lowest i64 has a magnitude.
u64 MagnitudeOf(i64 number) { return number < 0 ? 0 - static_cast<u64>(number) : number; }

// How many labels before the one at that place are left out, and it too if it is.
u64 DroppedUpTo(u64 place, u64 perMinute) {
  const u64 inTen = place % (10 * perMinute), minute = inTen / perMinute,
            inMinute = inTen % perMinute;
  // At 30 frames, place 1800 (00:01:00;00) has one label dropped up to it and 1801 has two, so
  // both give frame 1799.
  const u64 notYet = minute > 0 && inMinute < kDroppedAMinute ? kDroppedAMinute - 1 - inMinute : 0;
  return place / (10 * perMinute) * kDroppedInTenMinutes + minute * kDroppedAMinute - notYet;
}

u64 DroppedBeforeFrame(u64 frame, u64 perMinute) {
  // The first of ten minutes is full, the others are two short: frame 1800 is past one drop and
  // becomes place 1802, 00:01:00;02.
  const u64 framesInTen = 10 * perMinute - kDroppedInTenMinutes, inTen = frame % framesInTen;
  const u64 shortMinutes =
      inTen < perMinute ? 0 : 1 + (inTen - perMinute) / (perMinute - kDroppedAMinute);
  return frame / framesInTen * kDroppedInTenMinutes + shortMinutes * kDroppedAMinute;
}

}  // namespace

i64 FrameOf(const Label& label, const Counting& counting) {
  const i64 rate = counting.framesPerSecond;
  const i64 place = ((label.hours * 60 + label.minutes) * 60 + label.seconds) * rate + label.frames;
  u64 frame = MagnitudeOf(place);
  if (counting.dropsFrames) frame -= DroppedUpTo(frame, 60 * rate);
  return label.negative != (place < 0) ? -static_cast<i64>(frame) : static_cast<i64>(frame);
}

Label LabelOf(i64 frame, const Counting& counting) {
  const u64 rate = counting.framesPerSecond;
  u64 place = MagnitudeOf(frame);
  if (counting.dropsFrames) place += DroppedBeforeFrame(place, 60 * rate);
  const u64 seconds = place / rate;
  return {frame < 0, static_cast<i64>(seconds / 3600), static_cast<i32>(seconds / 60 % 60),
          static_cast<i32>(seconds % 60), static_cast<i32>(place % rate)};
}

Label ShownLabelOf(i64 frame, const Counting& counting) {
  if (counting.wraps && !counting.allowsNegative && frame < 0) {
    // The remainder lies between 1 - day and 0, so a whole negative day gives 24 hours, which the
    // wrap below turns into 0.
    const i64 day = FrameOf({.hours = 24}, counting);
    frame = frame % day + day;
  }
  Label label = LabelOf(frame, counting);
  if (counting.wraps) label.hours %= 24;
  return label;
}

std::array<char, 12> TextOf(const Label& label, bool dropsFrames) {
  std::array<char, 12> text{label.negative ? '-' : ' ', 0, 0, ':', 0, 0, ':', 0, 0,
                            dropsFrames ? ';' : ':'};
  std::size_t at = 1;
  // Hours keep their last two digits; the other parts must lie between 0 and 99.
  for (const i32 part :
       {static_cast<i32>(label.hours % 100), label.minutes, label.seconds, label.frames}) {
    text[at] = static_cast<char>('0' + part / 10);
    text[at + 1] = static_cast<char>('0' + part % 10);
    at += 3;
  }
  return text;
}

}  // namespace timecode
