/*
 * Turns the numbers of the settings into field texts, and the choices of the dialog back into
 * settings. Collect works on a copy of the values: first the motion settings, then the limits,
 * which depend on the data rate found there, and last whatever the compressor does not allow is
 * taken out. A refused text is noted and the last number stands in for it. KeepNumbers then
 * carries the usable numbers back into the choices.
 */
#include "settings/stdc/dialog/fields.h"

#include "dialogs/number_text.h"
#include "support/numbers.h"

namespace stdc {

namespace {

constexpr Fixed kHighestFrameRate = 512 << 16;
constexpr std::size_t kLongestFrameRate = 8, kLongestKeyFrameRate = 6;

// From bytes to 16.16 kilobytes or kilobits, both of 1024.
int DataRateShift(u32 flags) { return flags & kPrefKilobits ? 9 : 6; }

// In 16.16.
std::optional<i64> NumberIn(const std::string& text, std::size_t longest, bool withDecimals) {
  const char* allowed = withDecimals ? " 0123456789.," : " 0123456789";
  if (text.size() > longest || text.find_first_not_of(allowed) != text.npos) return std::nullopt;
  return TextToWideFixed(text);
}

std::optional<Fixed> FrameRateIn(const Choices& choices) {
  const Fixed last = choices.values.tprl.frameRate;
  if (choices.offer.Has(kPrefFixedFrameRate)) return last;
  std::optional<i64> rate = last;
  if (choices.frameRateText != FrameRateText(last))
    rate = NumberIn(choices.frameRateText, kLongestFrameRate, true);
  // In 16.16 the 1 is 1/65536, so without kPrefAnyFrameRate it is 0 that gets refused, also when
  // it is the last number and the field was left empty.
  const Fixed lowest = choices.offer.Has(kPrefAnyFrameRate) ? 0 : 1;
  if (!rate || *rate < lowest || *rate > kHighestFrameRate) return std::nullopt;
  return static_cast<Fixed>(*rate);
}

// A client may have stored limits that the dialog has no words for. They hold until the user
// changes something that they depend on.
HardRecord LimitsFor(const Choices& choices, u32 dataRate) {
  // The stored limits come back whole if compressor, manufacturer, data rate and kind of limit are
  // all as they were given. Otherwise at most one limit is left: 102400 bytes a second becomes
  // {102400, 1.0}.
  const Values &given = choices.given, &now = choices.values;
  HardRecord hard = given.hard;
  if (now.sptl.codecType == given.sptl.codecType && now.manufacturer == given.manufacturer &&
      dataRate == given.drat.dataRate && choices.limitKind == LimitKindOf(hard))
    return hard;
  hard.count = dataRate != 0 && choices.limitKind == kAtMost && choices.Allowed().limitKinds;
  if (hard.count) hard.limits[0] = {Saturate<i32>(dataRate), 1.0f};
  return hard;
}

void CollectMotion(const Choices& choices, Collected& collected) {
  Values& values = collected.values;
  // Keeps the first refusal only, so the calls below follow the order of the fields in the dialog.
  const auto take = [&](Item field, auto number, auto last) {
    if (!number && !collected.refusedField) collected.refusedField = field;
    return number.value_or(last);
  };
  TprlRecord& tprl = values.tprl;
  tprl.frameRate = take(kFrameRateField, FrameRateIn(choices), tprl.frameRate);
  if (choices.UsesKeyFrames()) {
    tprl.keyFrameRate = take(kKeyFramesField, KeyFrameRateIn(choices), tprl.keyFrameRate);
    if (tprl.temporalQuality == 0) tprl.temporalQuality = 1;  // 0 would mean key frames only
  } else {
    tprl.temporalQuality = tprl.keyFrameRate = 0;
  }

  DratRecord& drat = values.drat;
  // The text of a field that is switched off is not even read, so a bad one there cannot hold up
  // OK.
  drat.dataRate =
      choices.UsesDataRate() ? take(kDataRateField, DataRateIn(choices), drat.dataRate) : 0;
  // Needs the frame rate collected above, so it has to come after it.
  settings::FollowFrameRate(choices.given.tprl.frameRate, tprl.frameRate, drat);
}

}  // namespace

std::string FrameRateText(Fixed frameRate) { return frameRate ? FixedToText(frameRate) : ""; }

std::string KeyFramesText(u32 keyFrameRate) {
  return keyFrameRate ? std::to_string(keyFrameRate) : "";
}

std::string DataRateText(u32 bytesPerSecond, u32 flags) {
  // 102400 bytes shifted by 6 are 100.0 in 16.16 kilobytes; shifted by 9 they are 800.0 kilobits.
  // The shift is done in 64 bits because a large rate would overflow 32.
  return bytesPerSecond ? FixedToText(i64{bytesPerSecond} << DataRateShift(flags)) : "";
}

// Two or more stored limits count as kOnAverage too. LimitsFor still keeps them while nothing they
// depend on changes.
LimitKind LimitKindOf(const HardRecord& hard) { return hard.count == 1 ? kAtMost : kOnAverage; }

std::optional<u32> KeyFrameRateIn(const Choices& choices) {
  u32 rate = choices.values.tprl.keyFrameRate;
  if (choices.keyFramesText != KeyFramesText(rate)) {
    const auto typed = NumberIn(choices.keyFramesText, kLongestKeyFrameRate, false);
    if (!typed) return std::nullopt;
    // Drops the 16 bits of fraction. Six characters at most keep the number within 999999.
    rate = static_cast<u32>(*typed >> 16);
  }
  if (rate == 0 && !choices.offer.Has(kPrefAnyKeyFrameRate)) return std::nullopt;
  return rate;
}

std::optional<u32> DataRateIn(const Choices& choices) {
  const u32 last = choices.values.drat.dataRate, flags = choices.offer.flags;
  if (choices.dataRateText == DataRateText(last, flags)) return last;
  const auto typed = NumberIn(choices.dataRateText, std::string::npos, true);
  // The length of the text is not limited, so the range is checked before the number is narrowed.
  // In kilobytes, 100 is 6553600 in 16.16, and shifted back by 6 it is 102400.
  if (!typed || *typed >> DataRateShift(flags) > UINT32_MAX) return std::nullopt;
  return static_cast<u32>(*typed >> DataRateShift(flags));
}

Collected Collect(const Choices& choices) {
  Collected collected{choices.values};
  Values& values = collected.values;
  if (choices.offer.Has(kPrefSequence)) {
    CollectMotion(choices, collected);
  } else {
    values.tprl = {};
    values.drat.dataRate = 0;
  }
  values.hard = LimitsFor(choices, values.drat.dataRate);
  const Abilities allowed = choices.Allowed();
  // Only the copy loses what is not allowed; the choice itself stays for a compressor that allows
  // it.
  values.reorderFrames = values.reorderFrames && allowed.reordering && choices.keyFrames;
  values.mpes.multiPass = values.mpes.multiPass && allowed.passes;
  return collected;
}

void KeepNumbers(Choices& choices, const Values& collected) {
  choices.values.tprl.frameRate = collected.tprl.frameRate;
  // Collect gives 0 for a field that is not in use. Copying that would lose the number to be shown
  // when the option is switched on again.
  if (choices.UsesKeyFrames()) choices.values.tprl.keyFrameRate = collected.tprl.keyFrameRate;
  if (choices.UsesDataRate()) choices.values.drat.dataRate = collected.drat.dataRate;
}

}  // namespace stdc
