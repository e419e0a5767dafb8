#pragma once

#include "settings/stdc/dialog/appearance.h"
#include "settings/stdc/instance.h"

// What a run needs of the host and of the library's resource file, which must be open. It is read
// once: while a panel is shown, the files that are open are its client's.
namespace stdc {

// Adds the compressors, with the client's own, and the frame rates that the offer's flags allow.
// kNoDialog when there is no compressor.
ComponentResult FillOffer(const Settings& settings, Offer* offer);

Appearance ReadTexts(u32 flags, bool forPanel);

}  // namespace stdc
