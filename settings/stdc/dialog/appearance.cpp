/*
 * Works out, from the user's choices and the dialog's texts, what state the items should be in:
 * value, text, menu entries, dimmed or hidden, and how far they move. Nothing is drawn or changed
 * here; StatesOf joins the states of the groups that the run has, and the caller passes them on to
 * the items. Key frames and data rates that are off or not allowed are shown as empty, while their
 * texts stay in the Choices.
 */
#include "settings/stdc/dialog/appearance.h"

#include <algorithm>

namespace stdc {

namespace {

template <class Entries>
std::vector<std::string> NamesOf(const Entries& entries) {
  std::vector<std::string> names;
  for (const auto& entry : entries) names.push_back(entry.name);
  return names;
}

// Menu items count from 1, the choices from 0.
int EntryNumber(std::size_t index) { return static_cast<int>(index) + 1; }

// A row that has nothing to offer is hidden, and those below it move up.
ItemStates CompressorStates(const Choices& choices, const Appearance& look) {
  const bool noDepths = choices.Chosen().depths.size() < 2, noQuality = !choices.Allowed().quality;
  // The shifts add up for the codec area: with rows of 24 and 40 pixels both hidden, it gets down
  // = -24 - 40 = -64, while the quality items move by the depth row alone.
  const int up = noDepths ? look.depthRowHeight : 0;
  const bool temporal = look.showsTemporalQuality, forCodec = look.ButtonOpensCodecDialog();
  const Values& values = choices.values;
  return {
      {.item = kCustomButton,
       .text = forCodec ? look.options : look.clientButton,
       .hidden = !forCodec && look.clientButton.empty()},
      {.item = kCompressorPopup,
       .value = EntryNumber(choices.compressor),
       .entries = NamesOf(choices.offer.compressors)},
      {.item = kDepthPopup,
       .value = EntryNumber(choices.depth),
       .entries = NamesOf(choices.Chosen().depths),
       .hidden = noDepths},
      {.item = kQualitySlider,
       .value =
           static_cast<int>(temporal ? values.tprl.temporalQuality : values.sptl.spatialQuality),
       .hidden = noQuality,
       .down = -up},
      {.item = kQualityFrame, .hidden = noQuality, .down = -up},
      {.item = kQualityTitle,
       .text = temporal ? look.temporalQuality : look.spatialQuality,
       .hidden = noQuality,
       .down = -up},
      {.item = kCodecArea, .down = -up - (noQuality ? look.qualityRowHeight : 0)},
  };
}

ItemStates FrameRateStates(const Choices& choices, const Appearance& look) {
  std::vector<std::string> entries = choices.offer.frameRates;
  // Has to be found before the empty text is replaced below, as the rate 0 matches by its empty
  // text. Another rate gets the place of the entry that is added last: with 5 rates index 5, entry
  // 6.
  const std::size_t index =
      choices.otherFrameRate ? entries.size()
                             : std::ranges::find(entries, choices.frameRateText) - entries.begin();
  std::ranges::replace(entries, std::string(), look.sourceRate);
  entries.push_back(look.otherRate);
  const bool fixed = choices.offer.Has(kPrefFixedFrameRate);
  return {
      {.item = kFrameRateLabel, .text = look.frameRate, .dimmed = fixed},
      {.item = kFrameRateField,
       .text = choices.frameRateText,
       .dimmed = fixed,
       .hidden = fixed || !choices.otherFrameRate},
      {.item = kFrameRatePopup, .value = EntryNumber(index), .entries = entries, .dimmed = fixed},
  };
}

ItemStates KeyFrameStates(const Choices& choices, const Appearance& look) {
  const Abilities allowed = choices.Allowed();
  // Reordering needs key frames in use, not merely allowed, so the box loses its mark when they
  // are switched off.
  const bool on = choices.UsesKeyFrames(), canReorder = on && allowed.reordering;
  // The field's empty text is also what DialogRun::ReadFields compares with, so that a field
  // emptied here is not taken for typing.
  return {
      {.item = kKeyFramesBox, .value = on, .dimmed = !allowed.keyFrames},
      {.item = kKeyFramesField,
       .text = on ? choices.keyFramesText : "",
       .dimmed = !allowed.keyFrames},
      {.item = kKeyFramesLabel, .text = look.frames, .dimmed = !allowed.keyFrames},
      {.item = kReorderBox,
       .value = canReorder && choices.values.reorderFrames,
       .dimmed = !canReorder || choices.offer.Has(kPrefFixedReordering),
       .hidden = !choices.offer.Has(kPrefSessionOptions)},
  };
}

ItemStates DataRateStates(const Choices& choices, const Appearance& look) {
  const Abilities allowed = choices.Allowed();
  // Where the compressor does not tell kinds of limits apart, the menu falls back to kOnAverage,
  // whatever limitKind still holds.
  const bool on = choices.UsesDataRate(), hasKinds = on && allowed.limitKinds;
  return {
      {.item = kDataRateBox, .value = on, .dimmed = !allowed.dataRate},
      {.item = kDataRateField, .text = on ? choices.dataRateText : "", .dimmed = !allowed.dataRate},
      {.item = kDataRateLabel, .text = look.unit, .dimmed = !allowed.dataRate},
      {.item = kLimitKindPopup,
       .value = hasKinds ? choices.limitKind : kOnAverage,
       .dimmed = !hasKinds,
       .hidden = !choices.offer.Has(kPrefSessionOptions)},
  };
}

ItemStates PassStates(const Choices& choices) {
  // When passes are not allowed neither button is on, otherwise exactly one of them is.
  const bool allowed = choices.Allowed().passes, several = choices.values.mpes.multiPass;
  const bool dimmed = !allowed || choices.offer.Has(kPrefFixedPasses);
  return {{.item = kSeveralPassesButton, .value = allowed && several, .dimmed = dimmed},
          {.item = kOnePassButton, .value = allowed && !several, .dimmed = dimmed}};
}

}  // namespace

// The groups that a run leaves out have no states: layout.h has taken them away.
ItemStates StatesOf(const Choices& choices, const Appearance& appearance) {
  ItemStates states = CompressorStates(choices, appearance);
  const auto add = [&](const ItemStates& more) {
    states.insert(states.end(), more.begin(), more.end());
  };
  if (choices.offer.Has(kPrefSequence)) {
    add(FrameRateStates(choices, appearance));
    add(KeyFrameStates(choices, appearance));
    if (choices.offer.withDataRate) add(DataRateStates(choices, appearance));
  }
  if (choices.offer.Has(kPrefSessionOptions)) add(PassStates(choices));
  return states;
}

}  // namespace stdc
