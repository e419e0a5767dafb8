#pragma once

#include "settings/compressor_entry.h"
#include "settings/stdc/dialog/items.h"
#include "settings/stdc/dialog/values.h"

// What the user has chosen so far, and the rules by which it changes. Nothing here calls the host.
namespace stdc {

using settings::CompressorEntry;

constexpr u32 kBestQuality = 1024;

// What one run has to choose from.
struct Offer {
  struct Compressor : CompressorEntry {
    std::vector<DepthName> depths = {};
  };

  u32 flags = 0;  // PrefFlags
  bool withDataRate = false;
  std::vector<Compressor> compressors = {};  // never none
  std::vector<std::string> frameRates = {};  // as their field has them; empty for the rate 0

  bool Has(u32 flag) const { return flags & flag; }
};

// What the run and the chosen compressor allow together.
struct Abilities {
  bool quality, keyFrames, dataRate, limitKinds, reordering, passes;
};

enum LimitKind { kOnAverage = 3, kAtMost = 4 };  // entries of their menu

struct Choices {
  Offer offer;
  Values given;   // as they were loaded
  Values values;  // of fields the last valid numbers, whether their boxes are on or off

  // What the user asked for, of which one compressor may have made something else.
  struct Wishes {
    u32 spatialQuality, temporalQuality;
    i16 depth;
  } wishes{};

  std::size_t compressor = 0, depth = 0;  // indices
  bool keyFrames = false, limitsDataRate = false;
  LimitKind limitKind = kOnAverage;
  bool otherFrameRate = false;  // than those of the menu
  std::string frameRateText, keyFramesText, dataRateText;

  const Offer::Compressor& Chosen() const { return offer.compressors[compressor]; }
  Abilities Allowed() const;
  bool UsesKeyFrames() const { return keyFrames && Allowed().keyFrames; }
  bool UsesDataRate() const { return limitsDataRate && Allowed().dataRate; }

  // Makes all choices anew.
  void Load(const Values& loaded);

  // An index that is not offered changes nothing.
  void ChooseCompressor(std::size_t index);
  void ChooseDepth(std::size_t index);
  // The one behind the last is any other rate.
  void ChooseFrameRate(std::size_t index);
  // Goes back to the menu, when that has the rate that was typed.
  void MatchFrameRate();

  // Off, a field keeps its number for later.
  void SwitchKeyFrames(bool on);
  void SwitchDataRate(bool on);

  // The spatial quality has been moved from there, and takes the temporal one along.
  void FollowSpatialQuality(u32 before);

 private:
  void FindCompressor();
  void FindDepth();
};

// The quality so many pixels further along a slider's track.
u32 SteppedQuality(u32 quality, i32 pixels, i32 trackLength);

}  // namespace stdc
