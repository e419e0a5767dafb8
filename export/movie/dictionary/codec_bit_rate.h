#pragma once

#include "host/keelwork.h"

namespace exporting {

// Chooses a bit rate in the array of a codec's settings ('cdst'), whose containers must be
// changeable. Nothing changes for a format or a rate that has no such choice. Throws
// std::bad_alloc.
void ChooseBitRate(FourCC format, KWArray codecSettings, i32 bitsPerSecond);

}  // namespace exporting
