#pragma once

#include "support/types.h"

namespace exporting {

bool IsUncompressed(FourCC codecType);

// Whether none of its pictures only changes the one before it. Of other formats this shows in their
// samples alone.
bool NeverHasDifferences(FourCC codecType);

}  // namespace exporting
