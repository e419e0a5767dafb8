#pragma once

#include "settings/stdc/default_records.h"
#include "settings/stdc/instance.h"

namespace stdc {

inline bool SettingsMissing(const Settings& settings, bool sequence) {
  return !settings.chain.Find('sptl') || (sequence && !settings.chain.Find('tprl'));
}

// Replaces the settings by defaults for such images, single ones or a sequence. The colour table
// stays.
void SetDefaults(Settings* settings, const SourceTraits& traits, bool sequence);

// Derives the traits and the colour table from an image, or from none.
ComponentResult DefaultsFrom(Settings* settings, const Source& source, bool sequence);

}  // namespace stdc
