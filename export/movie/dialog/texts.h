#pragma once

#include "support/types.h"

// The string list of movie_dialog.lmr.
namespace exporting {

constexpr i16 kTexts = -19177;
enum DialogText : i16 { kFilterTitle = 1, kFilterLabel, kNoCompressor };

}  // namespace exporting
