#pragma once

#include "codecs/shell/facts_dialog.h"

namespace svq1 {

// Tells what the compressor does; there is nothing to choose.
Status ShowFacts(Instance self);

}  // namespace svq1
