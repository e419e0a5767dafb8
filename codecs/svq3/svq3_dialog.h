#pragma once

#include "codecs/shell/facts_dialog.h"

namespace svq3 {

// Tells what the compressor does; there is nothing to choose.
Status ShowFacts(Instance self);

}  // namespace svq3
