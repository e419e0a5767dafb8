#pragma once

#include "codecs/jpeg/settings.h"
#include "dialogs/item_states.h"

// The options dialogs of JPEG and Motion JPEG. Each has the items that its subtypes need.
namespace jpeg {

constexpr i16 DialogOf(FourCC subtype) {
  return subtype == 'jpeg' ? -19115 : subtype == 'mjpa' ? -19125 : -19128;
}

ItemStates ShowOptions(const Options& options, FourCC subtype);
Reaction ApplyHit(Options& options, const Hit& hit);

}  // namespace jpeg
