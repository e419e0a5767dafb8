/*
 * Holds the rules by which the user's choices depend on each other. Load fills the state from
 * given values, then looks for a compressor and, in that one's list, for a depth. Later choices of
 * a compressor start again from the wishes, so that the limits of one do not stick to the next.
 * The qualities in values may be corrected from outside, while wishes keep what was asked for.
 */
#include "settings/stdc/dialog/choices.h"

#include <algorithm>

#include "settings/stdc/dialog/fields.h"

namespace stdc {

Abilities Choices::Allowed() const {
  // Without kPrefSequence every ability but the quality is off, whatever the compressor can do.
  const auto can = [this](u32 flag) {
    return offer.Has(kPrefSequence) && (Chosen().compressFlags & flag);
  };
  const bool keyFramesAllowed = can(CodecTraits::kMakesDifferenceFrames);
  const bool dataRateAllowed = offer.withDataRate && can(CodecTraits::kCanLimitDataRate);
  const bool extras = offer.Has(kPrefSessionOptions);
  return {
      .quality = !(Chosen().options & CompressorEntry::kHasNoQuality),
      .keyFrames = keyFramesAllowed,
      .dataRate = dataRateAllowed,
      .limitKinds = dataRateAllowed && (Chosen().options & CompressorEntry::kKnowsLimitKinds),
      .reordering = extras && keyFramesAllowed && can(CodecTraits::kCanReorderFrames),
      .passes = extras && can(CodecTraits::kCanRunPasses),
  };
}

void Choices::Load(const Values& loaded) {
  given = values = loaded;
  SptlRecord& sptl = values.sptl;
  TprlRecord& tprl = values.tprl;
  keyFrames = tprl.temporalQuality != 0;
  sptl.spatialQuality = std::min(u32{sptl.spatialQuality}, kBestQuality);
  // Without key frames the temporal quality takes on the spatial one, to have a usable start if
  // they are switched on later.
  tprl.temporalQuality =
      keyFrames ? std::min(u32{tprl.temporalQuality}, kBestQuality) : u32{sptl.spatialQuality};
  // Noted before a compressor and a depth are searched, which may change the values: a wish for 32
  // survives a compressor that offers 8.
  wishes = {sptl.spatialQuality, tprl.temporalQuality, sptl.depth};
  limitsDataRate = values.drat.dataRate != 0;
  limitKind = LimitKindOf(values.hard);

  frameRateText = FrameRateText(tprl.frameRate);
  keyFramesText = KeyFramesText(tprl.keyFrameRate);
  dataRateText = DataRateText(values.drat.dataRate, offer.flags);
  MatchFrameRate();
  FindCompressor();
  FindDepth();
}

// The very component, else the first of its type and manufacturer, else the first of all.
void Choices::FindCompressor() {
  const auto suits = [this](const CompressorEntry& entry) {
    return entry.codecType == values.sptl.codecType &&
           (values.manufacturer == 0 || entry.manufacturer == values.manufacturer);
  };
  const auto& all = offer.compressors;
  auto found = std::ranges::find_if(all, [&](const CompressorEntry& entry) {
    return suits(entry) && entry.component == values.sptl.codec;
  });
  if (found == all.end()) {
    // The component is not offered, so another of its kind will do and the record names none in
    // particular.
    values.sptl.codec = 0;
    found = std::ranges::find_if(all, suits);
  }
  compressor = found == all.end() ? 0 : found - all.begin();
  values.sptl.codecType = Chosen().codecType;
  values.manufacturer = Chosen().manufacturer;
  // Not done after the fallback to the first compressor, so that given still shows what was
  // loaded.
  if (found != all.end()) given.manufacturer = values.manufacturer;
}

// The one wished for, else the best: which a menu may offer by that name, or the most colours.
void Choices::FindDepth() {
  const std::vector<DepthName>& depths = Chosen().depths;
  if (depths.empty()) return;
  auto found = std::ranges::find(depths, static_cast<u32>(values.sptl.depth), &DepthName::depth);
  if (found == depths.end() && offer.Has(kPrefBestDepth)) found = depths.begin();
  // Depths beyond 32 are grays and count as 0: among 8, 16 and 40 it is 16, among 36 and 40 the
  // first, 36.
  if (found == depths.end())
    found = std::ranges::max_element(
        depths, {}, [](const DepthName& entry) { return entry.depth <= 32 ? entry.depth : 0; });
  depth = found - depths.begin();
  values.sptl.depth = static_cast<i16>(found->depth);
}

void Choices::ChooseCompressor(std::size_t index) {
  if (index >= offer.compressors.size()) return;
  compressor = index;
  // Built from the wishes and not from the last values: after a compressor that offers 8 bits at
  // most, a wish for 32 is tried again.
  values.sptl = {Chosen().codecType, Chosen().component, wishes.depth, wishes.spatialQuality};
  values.tprl.temporalQuality = wishes.temporalQuality;
  values.manufacturer = Chosen().manufacturer;
  FindDepth();
}

void Choices::ChooseDepth(std::size_t index) {
  if (index >= Chosen().depths.size()) return;
  depth = index;
  values.sptl.depth = wishes.depth = static_cast<i16>(Chosen().depths[index].depth);
  values.sptl.spatialQuality = wishes.spatialQuality;
  values.tprl.temporalQuality = wishes.temporalQuality;
}

void Choices::ChooseFrameRate(std::size_t index) {
  if (index > offer.frameRates.size()) return;
  otherFrameRate = index == offer.frameRates.size();
  frameRateText = otherFrameRate ? "" : offer.frameRates[index];
}

void Choices::MatchFrameRate() {
  otherFrameRate = std::ranges::count(offer.frameRates, frameRateText) == 0;
}

void Choices::SwitchKeyFrames(bool on) {
  if (std::exchange(keyFrames, on) == on) return;
  // A text that yields no rate makes it 0, and the field's text is then written anew from that
  // number.
  values.tprl.keyFrameRate = KeyFrameRateIn(*this).value_or(0);
  keyFramesText = KeyFramesText(values.tprl.keyFrameRate);
}

void Choices::SwitchDataRate(bool on) {
  if (std::exchange(limitsDataRate, on) == on) return;
  values.drat.dataRate = DataRateIn(*this).value_or(0);
  dataRateText = DataRateText(values.drat.dataRate, offer.flags);
}

void Choices::FollowSpatialQuality(u32 before) {
  const u32 now = wishes.spatialQuality = values.sptl.spatialQuality;
  // Signed and wider, as the sum may fall below 0: a temporal 100 with the spatial one moved from
  // 500 to 300 gives -100, clamped to 0.
  const i64 moved = i64{wishes.temporalQuality} + now - before;
  values.tprl.temporalQuality = wishes.temporalQuality =
      UsesKeyFrames() ? static_cast<u32>(std::clamp<i64>(moved, 0, kBestQuality)) : now;
}

u32 SteppedQuality(u32 quality, i32 pixels, i32 trackLength) {
  const i64 length = std::max(trackLength, 1);
  // Finds the pixel of the quality, then moves: 512 on a track of 100 is at 50, one further is 51,
  // which gives 51 * 1024 / 100 = 522.
  const i64 position = (quality * length + kBestQuality / 2) / kBestQuality + pixels;
  return static_cast<u32>(std::clamp<i64>(position, 0, length) * kBestQuality / length);
}

}  // namespace stdc
