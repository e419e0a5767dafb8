#pragma once

#include "host/settings_calls.h"
#include "settings/stdc/short_names.h"

// The settings that the dialog is about, and the two places where a caller keeps them.
namespace stdc {

struct Values {
  SptlRecord sptl{};
  TprlRecord tprl{};
  DratRecord drat{0, 0, 256, 256};
  FourCC manufacturer = 0;
  u8 reorderFrames = 0;
  MpesRecord mpes{};
  HardRecord hard{};
  u32 psfr = 0;  // these two only pass through
  u16 ends = 0;
};

// What the instance lacks stays as it is.
void ReadValues(Instance settings, Values* values);
// Answers the first error.
ComponentResult StoreValues(Instance settings, const Values& values, Handle codecSettings);

// Neither looks at the record's flags.
void ReadValues(const StdCParamRecord& record, Values* values);
void StoreValues(StdCParamRecord* record, const Values& values);

}  // namespace stdc
