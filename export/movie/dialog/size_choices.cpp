/*
 * Keeps the state of a frame size and scaling dialog and turns it into item states and settings.
 * The constructor finds the pop-up entry that stands for the stored settings; from then on Apply
 * takes the hits, Show describes the items and Settings gives the result. ChooseEntry drops a
 * scaling mode that the new entry rules out. Two flags remember whether size or scaling was used,
 * and until then Settings returns those parts from stored_.
 */
#include "export/movie/dialog/size_choices.h"

#include "dialogs/number_text.h"

namespace exporting {
namespace {

constexpr i16 kOk = 1;
// 32767 << 16 is 0x7FFF0000, which is still positive in 32 signed bits; 32768 would reach the sign
// bit.
constexpr u32 kLongestSide = 32767;  // the exporter keeps sizes in 16.16
constexpr PopupValues<FourCC, 3> kScalingModes{'lett', 'trim', 'fit '};

std::string SideText(u32 pixels) { return pixels != 0 ? std::to_string(pixels) : ""; }

// An empty field is 0, which follows the source.
std::optional<u32> SideOf(std::string_view text) {
  const double pixels = ParseDecimal(text);
  if (pixels < 0 || pixels > kLongestSide) return std::nullopt;
  return static_cast<u32>(pixels);
}

bool IsVideoFormat(int entry) { return entry >= kFirstVideoFormat && entry <= kLastVideoFormat; }

}  // namespace

// keepsShape_ must stay declared before scalingMode_, whose initialiser reads it. An unknown
// stored mode such as 'fitn' leaves the box off and 'lett' ready in the pop-up, but remains in
// stored_.
SizeChoices::SizeChoices(const SizeSettings& stored, Facts facts)
    : stored_(stored),
      facts_(std::move(facts)),
      keepsShape_(kScalingModes.Has(stored.scalingMode)),
      scalingMode_(keepsShape_ ? stored.scalingMode : kScalingModes.At(1)) {
  // The encoder flag wins over a shape that matches a preset. EntryOf gives 0 for no match, as for
  // 720x480 with a clean aperture but no pixel aspect, and that becomes the custom entry.
  const int entry =
      stored.usesEncoderFrame ? i16{kEncoderSize} : kSizePresets.EntryOf(stored.shape);
  ChooseEntry(entry != 0 ? entry : kCustomSize);
  if (keepsShape_) stored_.scalingMode = scalingMode_;  // what the size rules out gives way
  if (entry_ != kCustomSize) return;
  width_ = SideText(stored.shape.size.width);
  height_ = SideText(stored.shape.size.height);
}

void SizeChoices::ChooseEntry(int entry) {
  entry_ = entry;
  // This goes one way: after entry 13 has turned 'fit ' into 'lett', going back to entry 8 does
  // not restore it.
  if (scalingMode_ == 'fit ' && !CanFit()) scalingMode_ = 'lett';
}

// Frames of the source's size need no scaling, and the encoder entry counts as such while the
// compressor has no frame of its own.
bool SizeChoices::CanScale() const {
  return entry_ == kEncoderSize ? facts_.ofEncoder.has_value() : entry_ != kSourceSize;
}

// Fitting changes the size of the frames, which some prescribe.
bool SizeChoices::CanFit() const {
  return !IsVideoFormat(entry_) && (entry_ != kEncoderSize || !facts_.ofEncoder);
}

std::string SizeChoices::FormatNote() const {
  // A compressor frame equal to preset 13 takes note 0, preset 14 note 1. The list may be shorter
  // than the range of formats, hence the bounds check below.
  const int preset = facts_.ofEncoder ? kSizePresets.EntryOf(facts_.ofEncoder) : 0;
  const bool hasNote = entry_ == kEncoderSize && IsVideoFormat(preset) &&
                       preset - kFirstVideoFormat < std::ssize(facts_.formatNotes);
  return hasNote ? facts_.formatNotes[preset - kFirstVideoFormat] : "";
}

// A preset says its size in the pop-up.
ItemStates SizeChoices::ShowSize() const {
  const bool isCustom = entry_ == kCustomSize, isEncoders = entry_ == kEncoderSize;
  const bool hidden = !isCustom && !isEncoders && entry_ != kSourceSize;
  // The encoder entry falls back to the source's size if the compressor has none. For a custom
  // size this value is unused, since the fields show the typed text.
  const stdvideo::Size size =
      isEncoders && facts_.ofEncoder ? facts_.ofEncoder->size : facts_.source;
  const auto field = [&](i16 item, const std::string& typed, u32 given) {
    return ItemState{.item = item,
                     .text = isCustom ? typed : SideText(given),
                     .dimmed = !isCustom,
                     .hidden = hidden};
  };
  return {field(kWidthField, width_, size.width),
          field(kHeightField, height_, size.height),
          {.item = kTimesSign, .hidden = hidden},
          {.item = kFormatNote, .text = FormatNote(), .hidden = FormatNote().empty()},
          {.item = kEncoderNote,
           .text = facts_.encoderNote,
           .hidden = !isEncoders || facts_.ofEncoder}};
}

ItemStates SizeChoices::Show() const {
  ItemStates states = {{.item = kSizePopup, .value = entry_},
                       {.item = kKeepShapeBox, .value = keepsShape_, .dimmed = !CanScale()},
                       {.item = kScalingPopup,
                        .value = kScalingModes.EntryOf(scalingMode_),
                        .dimmedEntries = CanFit() ? std::vector<int>{}
                                                  : std::vector<int>{kScalingModes.EntryOf('fit ')},
                        .dimmed = !CanScale() || !keepsShape_},
                       {.item = kDeinterlaceBox, .value = stored_.deinterlace}};
  Append(states, ShowSize());
  return states;
}

Reaction SizeChoices::Apply(const Hit& hit) {
  if (hit.item == kSizePopup) ChooseEntry(hit.value);
  if (hit.item == kWidthField) width_ = hit.text;
  if (hit.item == kHeightField) height_ = hit.text;
  if (hit.item == kKeepShapeBox) keepsShape_ = hit.value;
  if (hit.item == kScalingPopup) scalingMode_ = kScalingModes.At(hit.value);
  if (hit.item == kDeinterlaceBox) stored_.deinterlace = hit.value;
  // Only these items release the stored size; a hit on the deinterlace box leaves both flags
  // alone.
  sizeWasUsed_ |= hit.item == kSizePopup || hit.item == kWidthField || hit.item == kHeightField;
  scalingWasUsed_ |= hit.item == kKeepShapeBox || hit.item == kScalingPopup;

  // Typed sides are checked only on OK and only for the custom entry, so bad text behind a preset
  // cannot hold up the dialog. Width comes first, so it is selected if both are bad.
  if (hit.item != kOk || entry_ != kCustomSize) return {};
  if (!SideOf(width_)) return {.refused = true, .select = kWidthField};
  if (!SideOf(height_)) return {.refused = true, .select = kHeightField};
  return {};
}

SizeSettings SizeChoices::Settings() const {
  SizeSettings settings = stored_;
  if (sizeWasUsed_) {
    settings.usesEncoderFrame = entry_ == kEncoderSize;
    // A custom size carries no pixel aspect or aperture: clearing the width of a stored 300x200 at
    // 4:3 gives a plain 0x200. The encoder entry has no preset and stores zeros beside its flag.
    settings.shape = entry_ == kCustomSize
                         ? FrameShape{{SideOf(width_).value_or(0), SideOf(height_).value_or(0)}}
                         : kSizePresets.At(entry_).value_or(FrameShape{});
  }
  // A new size also rewrites the mode, because it decides whether scaling is possible: 'trim'
  // becomes 0 once the source's size is chosen.
  if (sizeWasUsed_ || scalingWasUsed_)
    settings.scalingMode = keepsShape_ && CanScale() ? scalingMode_ : 0;
  return settings;
}

}  // namespace exporting
