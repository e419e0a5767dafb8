#pragma once

#include "dialogs/item_states.h"
#include "settings/compressor_entry.h"
#include "settings/depth_names.h"
#include "settings/records.h"
#include "settings/stdvideo/dialog/items.h"

// The rules of the video settings dialog: stored values are loaded into choices (values.cpp), those
// are shown (appearance.cpp) and changed (hits.cpp), and become values again on OK.
namespace stdvideo {

struct Values {
  settings::SptlRecord sptl;
  settings::TprlRecord tprl;
  settings::DratRecord drat;
  settings::HardRecord hard;
  settings::MpesRecord mpes;
  u8 reorders;
};

// What a compressor wishes of this dialog ('ccop'), beside CompressorEntry::Option.
enum Wish : u32 {
  kLimitNeedsPasses = 0x10,
  kDataRateSetsQuality = 0x20,
  kLimitNeedsDataRate = 0x40,
  kBeginsWithPasses = 0x80,
  kBeginsWithoutDataRate = 0x100,
  kBeginsWithHighQuality = 0x200,
  kBeginsWithHighTemporalQuality = 0x400,
  kBeginsWithoutAlpha = 0x800,
};

enum LimitKind { kDiscLimit = 1, kNoLimit, kStreamingLimit };

// In thousandths, as the entries of the menu; the last one stands for any other rate.
constexpr int kSeparator = -1;
constexpr int kMenuFrameRates[] = {0,     kSeparator, 8000,  10000, 12000, 15000,      24000, 25000,
                                   29970, 30000,      50000, 59940, 60000, kSeparator, 0};
constexpr int kCustomFrameRate = std::size(kMenuFrameRates);

constexpr u32 kNormalQuality = 512, kHighQuality = 768, kUsualKeyFrameRate = 24;

struct Choices {
  // What is offered.
  std::vector<settings::CompressorEntry> compressors;
  u32 prefFlags = 0;
  std::string qualityTitle, temporalQualityTitle;
  std::size_t compressor = 0;
  std::vector<settings::DepthName> depths;
  bool codecHasDialog = false;

  // Depth, qualities, passes and reordering are changed in here. The rest stays as it was loaded.
  Values values{};
  int frameRateEntry = 1;
  std::string frameRateText, keyFramesText, dataRateText;
  Item keyFrames = kAllKeysButton;  // the button that is on
  bool restrictsDataRate = false;
  int limitKind = kNoLimit;
  bool showsTemporalQuality = false;

  const settings::CompressorEntry& Chosen() const { return compressors[compressor]; }
  bool Can(u32 flag) const { return Chosen().compressFlags & flag; }
  bool Wishes(u32 option) const { return Chosen().options & option; }
  bool Prefers(u32 flag) const { return prefFlags & flag; }

  bool HasQuality() const { return !Wishes(settings::CompressorEntry::kHasNoQuality); }
  bool HasTemporalQuality() const {
    return Can(CodecTraits::kMakesDifferenceFrames) && keyFrames != kAllKeysButton;
  }
  bool QualityIsFixed() const { return Wishes(kDataRateSetsQuality) && restrictsDataRate; }
  bool LimitIsRuledOut() const {
    return (Wishes(kLimitNeedsPasses) && !values.mpes.multiPass) ||
           (Wishes(kLimitNeedsDataRate) && !restrictsDataRate);
  }
  u32 UsualQuality() const {
    return Wishes(kBeginsWithHighQuality) ? kHighQuality : kNormalQuality;
  }
  u32 UsualTemporalQuality() const {
    return Wishes(kBeginsWithHighTemporalQuality) ? kHighQuality : kNormalQuality;
  }
};

// values.cpp
// The entry of the component that the settings mean, else the first of its type.
std::optional<std::size_t> FindCompressor(const Choices& choices, Component chosen,
                                          FourCC codecType);
Values DefaultValues(const Choices& choices);  // of the chosen compressor
void Load(Choices& choices, const Values& values);
std::string FrameRateText(double rate);
// Mends the first field that holds no usable number, and answers it; 0 when all do.
i16 CorrectFields(Choices& choices);
// What still shows as it was loaded keeps its value, which may be finer than its text.
Values Collect(const Choices& choices);

// appearance.cpp
ItemStates Show(const Choices& choices);
int CodecAreaShift(const Choices& choices);  // downwards from its place in the resource

// hits.cpp; a new compressor is left to the caller.
Reaction Apply(Choices& choices, const Hit& hit);

}  // namespace stdvideo
