#pragma once

#include "settings/stdc/short_names.h"

namespace stdc {

// What is known of an image for which settings are derived.
struct SourceTraits {
  FourCC codecType = 0;  // as which it is compressed already
  i16 depth = 0;
  bool gray = false;  // in the host's standard grays
};

SptlRecord DefaultImageRecord(const SourceTraits& traits);

struct SequenceRecords {
  SptlRecord sptl;
  TprlRecord tprl;
  DratRecord drat;
};
SequenceRecords DefaultSequenceRecords(const SourceTraits& traits, Fixed frameRate);

}  // namespace stdc
