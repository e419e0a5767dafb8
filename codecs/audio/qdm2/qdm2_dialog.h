#pragma once

#include "host/types.h"

namespace audio::qdm2 {

// The options dialog. The rate changes only with OK, and only when an entry is chosen.
void AskForBitRate(Instance self, i32& bitRate);

}  // namespace audio::qdm2
