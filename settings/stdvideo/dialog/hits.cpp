/*
 * Applies one hit to the choices and answers whether it is refused and which field is to be
 * selected. Nothing is stored or drawn here: the caller does that after Apply returns. The helpers
 * keep values together that depend on each other, such as a radio button and the text of its
 * field. Items without a case leave the choices as they are.
 */
#include "settings/stdvideo/dialog/choices.h"

namespace stdvideo {
namespace {

Reaction ChooseFrameRate(Choices& choices, int entry) {
  // Entries count from 1: entry 9 reads index 8, which is 29970, and gives the text for 29.97. A
  // separator or a number outside the menu changes nothing.
  if (entry < 1 || entry > kCustomFrameRate || kMenuFrameRates[entry - 1] == kSeparator) return {};
  choices.frameRateEntry = entry;
  choices.frameRateText = FrameRateText(kMenuFrameRates[entry - 1] / 1000.0);
  // The first and the last entry both hold 0, so frameRateEntry, not the rate, tells which was
  // chosen.
  return entry == kCustomFrameRate ? Reaction{.select = kFrameRateField} : Reaction{};
}

void ChooseKeyFrames(Choices& choices, Item button) {
  choices.keyFrames = button;
  if (button != kKeysEveryButton) choices.keyFramesText.clear();
  Values& values = choices.values;
  // Reordering is set anew with the button, whatever the box said before.
  values.reorders = button != kAllKeysButton && choices.Can(CodecTraits::kCanReorderFrames);
  if (button != kAllKeysButton && values.tprl.temporalQuality == 0)
    values.tprl.temporalQuality = kNormalQuality;
}

void RestrictDataRate(Choices& choices, bool restricts) {
  // Set before QualityIsFixed is asked, which reads it.
  choices.restrictsDataRate = restricts;
  if (!restricts) choices.dataRateText.clear();
  if (!choices.QualityIsFixed()) return;
  // Once the data rate decides the quality, the sliders go to the compressor's usual values, 768
  // or 512, and not to what the user had set.
  choices.values.sptl.spatialQuality = choices.UsualQuality();
  choices.values.tprl.temporalQuality = choices.UsualTemporalQuality();
}

void ReconcileLimitKind(Choices& choices) {
  if (choices.LimitIsRuledOut()) choices.limitKind = kNoLimit;
}

}  // namespace

Reaction Apply(Choices& choices, const Hit& hit) {
  Values& values = choices.values;
  switch (hit.item) {
    case kOk: {
      // CorrectFields mends one field at a time, so with two bad fields OK is refused twice, each
      // time with the mended field selected.
      const i16 field = CorrectFields(choices);
      return {.refused = field != 0, .select = field};
    }
    case kCompressorPopup:
      return {.select = kNoField};
    case kFrameRatePopup:
      return ChooseFrameRate(choices, hit.value);
    case kFrameRateField:
      choices.frameRateText = hit.text;
      break;
    case kAutomaticKeysButton:
    case kAllKeysButton:
      ChooseKeyFrames(choices, static_cast<Item>(hit.item));
      return {.select = kNoField};
    case kKeysEveryButton:
      ChooseKeyFrames(choices, kKeysEveryButton);
      return {.select = kKeyFramesField};
    case kKeyFramesField:
      // Typing switches the button on, but only if it was off: a repeated call would overwrite the
      // user's choice in the reorder box.
      if (choices.keyFrames != kKeysEveryButton) ChooseKeyFrames(choices, kKeysEveryButton);
      choices.keyFramesText = hit.text;
      break;
    case kReorderBox:
      values.reorders = hit.value != 0;
      ReconcileLimitKind(choices);
      break;
    case kAutomaticRateButton:
      RestrictDataRate(choices, false);
      return {.select = kNoField};
    case kRestrictedRateButton:
      RestrictDataRate(choices, true);
      return {.select = kDataRateField};
    case kDataRateField:
      if (!choices.restrictsDataRate) RestrictDataRate(choices, true);
      choices.dataRateText = hit.text;
      break;
    case kLimitKindPopup:
      choices.limitKind = hit.value;
      break;
    case kDepthPopup:
      if (hit.value >= 1 && hit.value <= std::ssize(choices.depths))
        values.sptl.depth = static_cast<i16>(choices.depths[hit.value - 1].depth);
      break;
    case kQualitySlider:
      // Must be the flag that QualityStates reads, so that the quality being changed is the one on
      // show.
      if (choices.showsTemporalQuality)
        values.tprl.temporalQuality = hit.value;
      else
        values.sptl.spatialQuality = hit.value;
      break;
    case kSeveralPassesButton:
    case kOnePassButton:
      values.mpes.multiPass = hit.item == kSeveralPassesButton;
      ReconcileLimitKind(choices);
      break;
  }
  return {};
}

}  // namespace stdvideo
