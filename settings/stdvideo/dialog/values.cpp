/*
 * Turns stored compression settings into what a dialog shows, and back again. Load keeps the
 * values in choices.values and fills texts, buttons and menu entry from them; CorrectFields
 * replaces entries that are out of range; Collect then builds the new values. Collect compares the
 * rate texts with what the kept values would show, so a rate that was not retyped keeps the digits
 * its text leaves out. Blank text and 0 mean the same throughout.
 */
#include <cmath>

#include "dialogs/number_text.h"
#include "settings/frame_milliseconds.h"
#include "settings/stdvideo/dialog/choices.h"

namespace stdvideo {
namespace {

using settings::HardRecord;

constexpr double kOne = 65536;  // as a Fixed
constexpr double kLeastFrameRate = 0.001, kUsualFrameRate = 15, kMostFrames = 32767;
// The most kilobits times 128 is 268435328 bytes, well inside a u32.
constexpr u32 kBytesPerKilobit = 128, kUsualKilobits = 720, kMostKilobits = 2097151;
constexpr i32 kDiscBytes = 13107200;
constexpr f32 kDiscSeconds = 5, kStreamingSeconds = 3;

std::string WholeText(u32 number) { return number ? std::to_string(number) : ""; }
std::string DataRateText(const Values& values) {
  return WholeText(values.drat.dataRate / kBytesPerKilobit);
}

// An empty field is 0.
std::optional<double> NumberIn(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  if (text.empty()) return 0;
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  // One point or comma at most, and a digit somewhere: 29,97 passes, while 1,000.5, a lone point
  // and a lone sign do not.
  if (text.find_first_not_of("0123456789.,") != text.npos ||
      text.find_first_of(".,") != text.find_last_of(".,") ||
      text.find_first_not_of(".,") == text.npos)
    return std::nullopt;
  return negative ? -ParseDecimal(text) : ParseDecimal(text);
}

// One limit of other numbers, or several limits, show as no limit. Up to 3 seconds any byte count
// is streaming, as SetLimit writes a different one for each data rate.
int LimitKindOf(const HardRecord& hard) {
  const auto [bytes, seconds] = hard.limits[0];
  if (hard.count != 1) return kNoLimit;
  if (seconds <= kStreamingSeconds) return kStreamingLimit;
  return seconds <= kDiscSeconds && bytes <= kDiscBytes ? kDiscLimit : kNoLimit;
}

// A streaming limit without a data rate would come to 0 bytes, so none is stored then. 92160 bytes
// a second give 276480 over 3 seconds.
void SetLimit(HardRecord& hard, int kind, u32 dataRate) {
  hard.count = kind == kDiscLimit || (kind == kStreamingLimit && dataRate != 0);
  if (hard.count == 0) return;
  // Multiplied as a double and capped before the cast, since three times a large rate can pass the
  // 32-bit range.
  const i32 streamed =
      static_cast<i32>(std::min<double>(dataRate * double{kStreamingSeconds}, INT32_MAX));
  hard.limits[0] = kind == kDiscLimit ? HardRecord::Limit{kDiscBytes, kDiscSeconds}
                                      : HardRecord::Limit{streamed, kStreamingSeconds};
}

// The stored depth where it is offered, else the deepest of colours, else the first.
i16 OfferedDepth(const std::vector<settings::DepthName>& depths, i16 stored) {
  // With 1, 16, 32 and 40 on offer, a stored 24 becomes 32; with only 36 and 40, the first of them
  // is taken.
  constexpr u32 kDeepestColours = 32;
  u32 deepest = 0;
  for (const auto& [depth, name] : depths) {
    if (depth == static_cast<u32>(stored)) return stored;
    if (depth > 1 && depth <= kDeepestColours) deepest = std::max(deepest, depth);
  }
  return depths.empty() ? stored : static_cast<i16>(deepest ? deepest : depths.front().depth);
}

// Gives a replacement only where the field cannot stand. Rates between -0.001 and 0.001 stand,
// because Collect stores them as 0.
std::optional<double> BetterFrameRate(const Choices& choices) {
  const std::optional<double> rate = NumberIn(choices.frameRateText);
  if (!rate) return kUsualFrameRate;
  if (*rate <= -kLeastFrameRate) return kLeastFrameRate;
  return *rate > kMostFrames ? std::optional(kMostFrames) : std::nullopt;
}

// The field is checked only while its button is chosen. Blank or 0 passes if the preference allows
// it; otherwise what is unreadable or under 1 becomes the usual rate.
std::optional<u32> BetterKeyFrameRate(const Choices& choices) {
  const std::optional<double> rate = NumberIn(choices.keyFramesText);
  if (choices.keyFrames != kKeysEveryButton ||
      (rate == 0 && choices.Prefers(settings::kPrefAnyKeyFrameRate)))
    return std::nullopt;
  if (!rate || *rate < 1) return kUsualKeyFrameRate;
  return *rate > kMostFrames ? std::optional(static_cast<u32>(kMostFrames)) : std::nullopt;
}

std::optional<u32> BetterDataRate(const Choices& choices) {
  const std::optional<double> rate = NumberIn(choices.dataRateText);
  if (!rate || *rate < 0) return kUsualKilobits;
  return *rate > kMostKilobits ? std::optional(kMostKilobits) : std::nullopt;
}

}  // namespace

std::optional<std::size_t> FindCompressor(const Choices& choices, Component chosen,
                                          FourCC codecType) {
  using settings::CompressorEntry;
  const std::vector<CompressorEntry>& all = choices.compressors;
  // The exact component wins; failing that, the first entry with the same codec type does.
  auto found = std::ranges::find(all, chosen, &CompressorEntry::component);
  if (found == all.end()) found = std::ranges::find(all, codecType, &CompressorEntry::codecType);
  return found == all.end() ? std::nullopt : std::optional<std::size_t>(found - all.begin());
}

Values DefaultValues(const Choices& choices) {
  constexpr u32 kUsualDataRate = 819200, kLowQuality = 256;
  Values values{};
  values.sptl.depth = choices.Wishes(kBeginsWithoutAlpha) ? 24 : 32;
  values.sptl.spatialQuality = choices.UsualQuality();
  values.mpes.multiPass = choices.Wishes(kBeginsWithPasses);
  // A codec without difference frames keeps the zeros, and Load shows its temporal quality of 0 as
  // all key frames.
  if (choices.Can(CodecTraits::kMakesDifferenceFrames)) {
    values.tprl = {choices.UsualTemporalQuality(),
                   choices.Prefers(settings::kPrefAnyFrameRate) ? 0 : 12 << 16, kUsualKeyFrameRate};
    values.reorders = choices.Prefers(settings::kPrefSessionOptions) &&
                      choices.Can(CodecTraits::kCanReorderFrames);
  }
  // Has to follow the temporal settings, as the milliseconds derive from their frame rate.
  if (choices.Can(CodecTraits::kCanLimitDataRate))
    values.drat = {choices.Wishes(kBeginsWithoutDataRate) ? 0 : kUsualDataRate,
                   settings::FrameMilliseconds(values.tprl.frameRate), kLowQuality, kLowQuality};
  return values;
}

std::string FrameRateText(double rate) {
  if (std::abs(rate) < kLeastFrameRate / 2) return "";
  return rate == std::trunc(rate) ? std::to_string(static_cast<i32>(rate)) : FormatDecimal(rate, 3);
}

void Load(Choices& choices, const Values& values) {
  choices.values = values;
  choices.values.sptl.codecType = choices.Chosen().codecType;
  choices.values.sptl.codec = choices.Chosen().component;
  choices.values.sptl.depth = OfferedDepth(choices.depths, values.sptl.depth);

  const double frameRate = values.tprl.frameRate / kOne;
  // The menu holds thousandths, so 29.97 is looked up as 29970. Entries count from 1, and a match
  // with the separator is no choice.
  const int* entry = std::ranges::find(kMenuFrameRates, std::lround(frameRate * 1000));
  choices.frameRateEntry = entry == std::end(kMenuFrameRates) || *entry == kSeparator
                               ? kCustomFrameRate
                               : static_cast<int>(entry - kMenuFrameRates) + 1;
  choices.frameRateText = FrameRateText(frameRate);

  // Quality 0 outranks the key frame rate, whose text is then left blank.
  const bool allKeys = values.tprl.temporalQuality == 0;
  choices.keyFrames = allKeys                    ? kAllKeysButton
                      : values.tprl.keyFrameRate ? kKeysEveryButton
                                                 : kAutomaticKeysButton;
  choices.keyFramesText = WholeText(allKeys ? 0 : values.tprl.keyFrameRate);
  if (!choices.HasTemporalQuality()) choices.values.reorders = false;

  choices.dataRateText = DataRateText(values);
  choices.restrictsDataRate = !choices.dataRateText.empty();
  choices.limitKind = LimitKindOf(values.hard);
}

// Corrects one field at most per call, the first in this order, and returns its number; 0 means
// that all three stand. Collect relies on the upper bounds kept here: 32767 frames is 2147418112
// as a Fixed, which still fits.
i16 CorrectFields(Choices& choices) {
  if (const auto rate = BetterFrameRate(choices)) {
    choices.frameRateText = FrameRateText(*rate);
    return kFrameRateField;
  }
  if (const auto rate = BetterKeyFrameRate(choices)) {
    choices.keyFramesText = WholeText(*rate);
    return kKeyFramesField;
  }
  if (const auto rate = BetterDataRate(choices)) {
    choices.dataRateText = WholeText(*rate);
    return kDataRateField;
  }
  return 0;
}

Values Collect(const Choices& choices) {
  const Values& loaded = choices.values;
  Values values = loaded;
  // What is too small to be shown is 0.
  const auto isNew = [](const std::string& text, const std::string& before) {
    // A data rate of 100 bytes shows as blank; counting blank as new makes it 0 instead of keeping
    // it unseen.
    return text.empty() || text != before;
  };
  if (isNew(choices.frameRateText, FrameRateText(loaded.tprl.frameRate / kOne))) {
    const double rate = NumberIn(choices.frameRateText).value_or(0);
    values.tprl.frameRate =
        rate < kLeastFrameRate ? 0 : static_cast<Fixed>(std::lround(rate * kOne));
  }
  if (choices.keyFrames == kAllKeysButton) values.tprl.temporalQuality = 0;
  values.tprl.keyFrameRate = static_cast<u32>(NumberIn(choices.keyFramesText).value_or(0));

  // Untouched text keeps the exact rate: 1000 bytes show as 7, which would read back as 896.
  if (isNew(choices.dataRateText, DataRateText(loaded)))
    values.drat.dataRate =
        static_cast<u32>(NumberIn(choices.dataRateText).value_or(0)) * kBytesPerKilobit;
  settings::FollowFrameRate(loaded.tprl.frameRate, values.tprl.frameRate, values.drat);

  // The streaming limit is 3 seconds of the data rate, so it goes stale once that rate changes.
  const bool followsRate =
      choices.limitKind == kStreamingLimit && values.drat.dataRate != loaded.drat.dataRate;
  const bool allowsNothing = loaded.hard.count == 1 && loaded.hard.limits[0].value == 0;
  // Otherwise the loaded limit stays: 13000000 bytes over 4 seconds count as the disc limit and
  // are not rewritten to 13107200 over 5.
  if (choices.limitKind != LimitKindOf(loaded.hard) || followsRate || allowsNothing)
    SetLimit(values.hard, choices.limitKind, values.drat.dataRate);
  return values;
}

}  // namespace stdvideo
