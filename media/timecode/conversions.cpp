/*
 * Converts timecodes between frame numbers, four-byte records, 64-bit times, plain counters and
 * text. The selectors check their arguments and then go through a Label with the rules of a
 * Counting, or multiply and divide by the frame rate where the definition is a counter. The text
 * of a 64-bit time is the exception: it is made with calls to the handler's target, so that a
 * component on top takes part in it. No state is kept between calls.
 */
#include <bit>
#include <utility>

#include "host/length_prefixed.h"
#include "media/timecode/handler.h"
#include "media/timecode/labels.h"

namespace timecode {
namespace {

// A format type of the 64-bit time is its place here. A scale of 0 stands for any rate.
struct Format {
  u8 framesPerSecond;
  // Empty fits both ways of counting.
  std::optional<bool> dropsFrames;
  // The rate as a fraction. The comparison is exact, so 2997 / 100 and 30000 / 1001 are different
  // formats.
  i64 scale, duration;
};
// Moving an entry would change the meaning of times that already carry its number.
constexpr Format kFormats[] = {
    {24, {}, 0, 0},         {25, {}, 0, 0},          {30, true, 2997, 100}, {30, false, 30, 1},
    {30, false, 2997, 100}, {30, true, 30000, 1001}, {60, {}, 60, 1},       {60, {}, 5994, 100},
};
// Suits lets this number and larger ones pass without comparing rates.
constexpr u32 kUncheckedFormat = std::size(kFormats);

bool IsCounter(const TimecodeDefinition& definition) {
  return definition.flags & TimecodeDefinition::kCounter;
}
// A rate of 0 is refused, because the conversions divide by it.
bool CanCount(const TimecodeDefinition* definition) {
  return definition && definition->framesPerSecond != 0;
}
bool HasLabels(const TimecodeDefinition* definition) {
  return CanCount(definition) && !IsCounter(*definition);
}
bool HasCounter(const TimecodeDefinition* definition) {
  return CanCount(definition) && IsCounter(*definition);
}

Counting CountingOf(const TimecodeDefinition& definition) {
  const auto has = [&](i32 flag) { return (definition.flags & flag) != 0; };
  return {definition.framesPerSecond, has(TimecodeDefinition::kDropFrame),
          has(TimecodeDefinition::kWrapsAt24Hours), has(TimecodeDefinition::kAllowsNegative)};
}

// For labels only, not counters. Type 2 needs 30 frames per second, type 8 goes with any rate.
// Whether frames are dropped is not compared.
bool Suits(const TimecodeDefinition* definition, const TimecodeTime64* time) {
  return HasLabels(definition) && time &&
         (time->formatType >= kUncheckedFormat ||
          kFormats[time->formatType].framesPerSecond == definition->framesPerSecond);
}

std::optional<u32> FormatTypeOf(const TimecodeDefinition& definition) {
  const bool drops = CountingOf(definition).dropsFrames;
  for (u32 type = 0; type < kUncheckedFormat; ++type) {
    const Format& format = kFormats[type];
    // Multiplying crosswise compares the rates without rounding: 30 frames without drops, scale
    // 600 and duration 20 give 30 * 20 == 1 * 600, which is type 3. An entry with scale and
    // duration 0 has 0 on both sides and always fits.
    if (format.framesPerSecond == definition.framesPerSecond &&
        format.dropsFrames.value_or(drops) == drops &&
        format.scale * definition.frameDuration == format.duration * definition.timeScale)
      return type;
  }
  // Reached by 30000 / 1001 without dropped frames, for example.
  return std::nullopt;
}

// The sign shares a byte with the minutes and has to be masked out of them.
Label LabelIn(const TimecodeRecord& record) {
  constexpr u8 kSign = TimecodeRecord::kNegative;
  return {(record.minutes & kSign) != 0, record.hours, record.minutes & ~kSign, record.seconds,
          record.frames};
}

// A sign stays in the parts here. FrameOf can add up such parts, but TextOf can't write them.
Label LabelIn(const TimecodeTime64& time) {
  return {false, time.hours, time.minutes, time.seconds, time.frames};
}

std::string StringOf(const Label& label, const TimecodeDefinition& definition) {
  const std::array<char, 12> text = TextOf(label, CountingOf(definition).dropsFrames);
  return {text.begin(), text.end()};
}

// A time with a negative part is counted anew; others are shown as they stand, but for the end of
// the day: a clock that wraps has no 24 hours.
Status GetTimeText(const Handler& handler, const TimecodeDefinition& definition,
                   TimecodeTime64 time, std::string& text) {
  Label label = LabelIn(time);
  // One part below 0 is enough: frame -1 as a time has only its frames negative.
  if (std::min({time.hours, time.minutes, time.seconds, time.frames}) < 0) {
    const Counting counting = CountingOf(definition);
    i64 frame = 0;
    if (const Status status =
            CallTimeCodeTimeCode64ToFrame(handler.target, &definition, &time, &frame))
      return status;
    // At 30 frames per second, frame -1 becomes 23:59:59:29 on a clock that wraps and has no sign,
    // and otherwise 00:00:00:01 with the sign set.
    Label shown = ShownLabelOf(frame, counting);
    // The sign comes off before the way back through a frame number, so that the new time has no
    // negative parts, and returns to the label at the end.
    const bool negative = std::exchange(shown.negative, false);
    frame = FrameOf(shown, counting);
    if (const Status status =
            CallTimeCodeFrameToTimeCode64(handler.target, &frame, &definition, &time))
      return status;
    label = LabelIn(time);
    label.negative = negative;
  }
  if (CountingOf(definition).wraps) label.hours %= 24;
  text = StringOf(label, definition);
  return kSuccess;
}

Status NewString(const std::string& text, KWString* string) {
  u8 prefixed[kTextFieldSize];
  StoreText(text, prefixed);
  *string = KWStringFromLengthPrefixed(nullptr, prefixed, kKWEncodingAscii);
  return *string ? kSuccess : kOutOfMemory;
}

}  // namespace

// A counter takes all four bytes of the record as one unsigned number. No division happens, so a
// rate of 0 is accepted. The buffer must have room for kTextFieldSize bytes.
ComponentResult RecordToText(Handler*, const TimecodeDefinition* definition,
                             const TimecodeRecord* record, u8* text) {
  if (!definition || !record || !text) return kBadParameter;
  StoreText(IsCounter(*definition) ? std::to_string(std::bit_cast<u32>(*record))
                                   : StringOf(LabelIn(*record), *definition),
            {text, kTextFieldSize});
  return kSuccess;
}

// Counter 10 at 30 frames per second gives frame 300. The product is formed in 64 bits, then cut
// to the low 32.
ComponentResult RecordToFrame(Handler*, const TimecodeDefinition* definition,
                              const TimecodeRecord* record, i32* frame) {
  if (!CanCount(definition) || !record || !frame) return kBadParameter;
  *frame = static_cast<i32>(IsCounter(*definition)
                                ? i64{definition->framesPerSecond} * std::bit_cast<u32>(*record)
                                : FrameOf(LabelIn(*record), CountingOf(*definition)));
  return kSuccess;
}

ComponentResult FrameToRecord(Handler*, i32 frame, const TimecodeDefinition* definition,
                              TimecodeRecord* record) {
  if (!CanCount(definition) || !record) return kBadParameter;
  // The remainder is lost: frames 300 to 329 at 30 per second all give counter 10.
  if (IsCounter(*definition)) {
    *record = std::bit_cast<TimecodeRecord>(static_cast<u32>(frame) / definition->framesPerSecond);
    return kSuccess;
  }
  // Uses the shown label, so that a clock that wraps without a sign never stores one.
  const Label label = ShownLabelOf(frame, CountingOf(*definition));
  *record = {static_cast<u8>(label.hours),
             static_cast<u8>(label.minutes | (label.negative ? TimecodeRecord::kNegative : 0)),
             static_cast<u8>(label.seconds), static_cast<u8>(label.frames)};
  return kSuccess;
}

ComponentResult TimeToString(Handler* handler, const TimecodeDefinition* definition,
                             const TimecodeTime64* time, KWString* string) {
  if (!Suits(definition, time) || !string) return kBadParameter;
  std::string text;
  if (const Status status = GetTimeText(*handler, *definition, *time, text)) return status;
  return NewString(text, string);
}

// The counter is printed as unsigned. The rate isn't used and may be 0.
ComponentResult CounterToString(Handler*, const TimecodeDefinition* definition, const i64* counter,
                                KWString* string) {
  if (!definition || !IsCounter(*definition) || !counter || !string) return kBadParameter;
  return NewString(std::to_string(static_cast<u64>(*counter)), string);
}

ComponentResult TimeToFrame(Handler*, const TimecodeDefinition* definition,
                            const TimecodeTime64* time, i64* frame) {
  if (!Suits(definition, time) || !frame) return kBadParameter;
  *frame = FrameOf(LabelIn(*time), CountingOf(*definition));
  return kSuccess;
}

// Multiplies as unsigned, because a signed product that overflows would be undefined.
ComponentResult CounterToFrame(Handler*, const TimecodeDefinition* definition, const i64* counter,
                               i64* frame) {
  if (!HasCounter(definition) || !counter || !frame) return kBadParameter;
  *frame = static_cast<i64>(static_cast<u64>(*counter) * definition->framesPerSecond);
  return kSuccess;
}

// The format type in the time is also an input: it stays as it was when no format fits the
// definition, so callers set it beforehand.
ComponentResult FrameToTime(Handler*, const i64* frame, const TimecodeDefinition* definition,
                            TimecodeTime64* time) {
  if (!HasLabels(definition) || !frame || !time) return kBadParameter;
  // Hours aren't wrapped here; GetTimeText does that for the text.
  const Label label = LabelOf(*frame, CountingOf(*definition));
  // The sign goes into each part: frame -31 at 30 per second gives seconds -1 and frames -1, which
  // FrameOf adds up to -31 again.
  const auto part = [&](i64 value) { return static_cast<i16>(label.negative ? -value : value); };
  *time = {0,
           1,
           0,
           FormatTypeOf(*definition).value_or(u32{time->formatType}),
           1,
           part(label.hours),
           part(label.minutes),
           part(label.seconds),
           part(label.frames)};
  return kSuccess;
}

// Rounds towards 0, so frames -29 to 29 at 30 per second all give 0.
ComponentResult FrameToCounter(Handler*, const i64* frame, const TimecodeDefinition* definition,
                               i64* counter) {
  if (!HasCounter(definition) || !frame || !counter) return kBadParameter;
  *counter = *frame / definition->framesPerSecond;
  return kSuccess;
}

Status GetWideText(const Handler& handler, const TimecodeDefinition& definition, i64 frame,
                   std::string& text) {
  if (IsCounter(definition)) {
    i64 counter = 0;
    const Status status =
        CallTimeCodeFrameToCounter64(handler.target, &frame, &definition, &counter);
    text = std::to_string(static_cast<u64>(counter));
    return status;
  }
  TimecodeTime64 time{};
  // Set before the call, so that a rate without a format of its own still passes Suits below.
  time.formatType = kUncheckedFormat;
  if (const Status status =
          CallTimeCodeFrameToTimeCode64(handler.target, &frame, &definition, &time))
    return status;
  // A component on top may have filled in the time, so its format type is checked before the parts
  // are used.
  return Suits(&definition, &time) ? GetTimeText(handler, definition, time, text) : kBadParameter;
}

}  // namespace timecode
