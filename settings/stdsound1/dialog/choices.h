#pragma once

#include "dialogs/item_states.h"

// The rules of the sound settings dialog. Rates are unsigned 16.16 Hz.
namespace stdsound1 {

enum Item : i16 {
  kOk = 1,
  kRateField = 3,
  k8BitsButton,
  k16BitsButton,
  kMonoButton,
  kStereoButton,
  kRatePopup,
  kFormatPopup = 13,
  kOptionsButton = 15,
};

// What the compressor of the chosen format can do.
struct Abilities {
  std::vector<u32> rates = {};  // empty = any
  u16 sampleSize = 0;           // 0 = both
  bool stereo = true, hasOptions = false;
};

struct FormatEntry {
  FourCC format;  // 0 for a separator
  std::string name;
};

struct Choices {
  std::vector<FormatEntry> formats;
  FourCC format = 0;
  u32 rate = 0;  // that the compressor is fed with
  u16 sampleSize = 0, channels = 0;
  std::string rateText = {};
  Abilities abilities = {};

  // A format that is not in the menu gives way to the first that is.
  void KeepFormatInMenu();
  // Changes what the compressor cannot do.
  void FitTo(Abilities able);
};

ItemStates Show(const Choices& choices);
// After a new format the caller owes a FitTo.
Reaction Apply(Choices& choices, const Hit& hit);

}  // namespace stdsound1
