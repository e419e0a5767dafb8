/*
 * Turns the state held in Choices into the list of item states the dialog is to show: values,
 * texts, what is dimmed or hidden, and how far an item moves. Show begins with the items that do
 * not depend on the choices and appends what the five group functions return. These read the
 * choices without changing them and keep nothing between calls, so a change appears once Show is
 * called again. The shifts build on one another from top to bottom, and CodecAreaShift also places
 * the compressor's own panel.
 */
#include "settings/stdvideo/dialog/choices.h"

namespace stdvideo {
namespace {

// A single depth leaves nothing to choose, so the row needs two entries to appear.
bool ShowsDepths(const Choices& choices) { return choices.depths.size() >= 2; }
// Negative is upwards: without the depth row the parts below it close the gap of 28.
int QualityShift(const Choices& choices) { return ShowsDepths(choices) ? 0 : -kDepthRowHeight; }

// Keeps the order of the entries, since a popup's value is a position in this list counted from 1.
template <class Entry>
std::vector<std::string> NamesOf(const std::vector<Entry>& entries) {
  std::vector<std::string> names;
  for (const Entry& entry : entries) names.push_back(entry.name);
  return names;
}

ItemStates MotionStates(const Choices& choices) {
  // The last of the 15 menu entries, counted from 1, is the one with a field to type in.
  const bool custom = choices.frameRateEntry == kCustomFrameRate;
  const bool noKeys = !choices.Can(CodecTraits::kMakesDifferenceFrames);
  // Choosing all key frames dims the box even for a compressor that can reorder, because
  // HasTemporalQuality is then false.
  const bool reorders = choices.HasTemporalQuality() &&
                        choices.Can(CodecTraits::kCanReorderFrames) &&
                        !choices.Prefers(settings::kPrefFixedReordering);
  const auto button = [&](Item item) {
    // keyFrames holds a single button, so no two of the three can be on together.
    return ItemState{.item = item, .value = choices.keyFrames == item, .dimmed = noKeys};
  };
  return {
      {.item = kFrameRatePopup, .value = choices.frameRateEntry},
      {.item = kFrameRateField, .text = choices.frameRateText, .hidden = !custom},
      {.item = kFrameRateUnit, .right = custom ? 0 : -kFrameRateFieldWidth},
      {.item = kKeyFramesField, .text = choices.keyFramesText, .dimmed = noKeys},
      {.item = kReorderBox, .value = choices.values.reorders != 0, .dimmed = !reorders},
      button(kAutomaticKeysButton),
      button(kKeysEveryButton),
      button(kAllKeysButton),
  };
}

ItemStates DataRateStates(const Choices& choices) {
  const bool noRate = !choices.Can(CodecTraits::kCanLimitDataRate);
  // The kind is dimmed along with the rate, and also while the compressor still lacks the passes
  // or the restricted rate it asks for.
  const bool noKinds = noRate || !choices.Wishes(settings::CompressorEntry::kKnowsLimitKinds) ||
                       choices.LimitIsRuledOut();
  return {
      {.item = kAutomaticRateButton, .value = !choices.restrictsDataRate, .dimmed = noRate},
      {.item = kRestrictedRateButton, .value = choices.restrictsDataRate, .dimmed = noRate},
      {.item = kDataRateField, .text = choices.dataRateText, .dimmed = noRate},
      {.item = kLimitKindPopup, .value = choices.limitKind, .dimmed = noKinds},
  };
}

ItemStates CompressorStates(const Choices& choices) {
  // Compares by depth number, not by name; a match at index 1 gives the popup the value 2.
  const auto depth = std::ranges::find(choices.depths, static_cast<u32>(choices.values.sptl.depth),
                                       &settings::DepthName::depth);
  return {
      {.item = kCompressorPopup,
       .value = static_cast<int>(choices.compressor) + 1,
       .entries = NamesOf(choices.compressors)},
      {.item = kDepthLabel, .hidden = !ShowsDepths(choices)},
      {.item = kDepthPopup,
       .value = static_cast<int>(depth - choices.depths.begin()) + 1,
       .entries = NamesOf(choices.depths),
       .hidden = !ShowsDepths(choices)},
      {.item = kOptionsButton, .hidden = !choices.codecHasDialog},
  };
}

ItemStates QualityStates(const Choices& choices) {
  // One slider serves both qualities, so its value and its title must be picked by the same flag.
  const bool temporal = choices.showsTemporalQuality, hidden = !choices.HasQuality();
  const std::string& title = temporal ? choices.temporalQualityTitle : choices.qualityTitle;
  const Values& values = choices.values;
  const int down = QualityShift(choices);
  return {
      {.item = kQualitySlider,
       .value =
           static_cast<int>(temporal ? values.tprl.temporalQuality : values.sptl.spatialQuality),
       .dimmed = choices.QualityIsFixed(),
       .hidden = hidden,
       .down = down},
      // With the title as its text the frame is drawn again when that changes.
      {.item = kQualityFrame, .text = title, .dimmed = true, .hidden = hidden, .down = down},
      {.item = kQualityTitle, .text = title, .hidden = hidden, .down = down},
  };
}

ItemStates PassesStates(const Choices& choices) {
  const bool hidden = !choices.Can(CodecTraits::kCanRunPasses);
  const bool several = choices.values.mpes.multiPass;
  // The passes lie below the quality group, so they also move up when that group is hidden.
  const int down = CodecAreaShift(choices);
  return {
      {.item = kPassesLabel, .hidden = hidden, .down = down},
      {.item = kSeveralPassesButton, .value = several, .hidden = hidden, .down = down},
      {.item = kOnePassButton, .value = !several, .hidden = hidden, .down = down},
  };
}

}  // namespace

int CodecAreaShift(const Choices& choices) {
  // With neither a depth row nor a quality the shift is -28 - 76 = -104; with both it is 0.
  return QualityShift(choices) - (choices.HasQuality() ? 0 : kQualityGroupHeight);
}

ItemStates Show(const Choices& choices) {
  ItemStates states = {{.item = kPreview},
                       {.item = kMotionFrame, .dimmed = true},
                       {.item = kDataRateFrame, .dimmed = true},
                       {.item = kCompressorFrame, .dimmed = true},
                       {.item = kPreviewFrame, .dimmed = true}};
  for (const i16 item : kSpareItems) states.emplace_back(item).hidden = true;
  for (const auto group :
       {MotionStates, DataRateStates, CompressorStates, QualityStates, PassesStates})
    std::ranges::copy(group(choices), std::back_inserter(states));
  return states;
}

}  // namespace stdvideo
