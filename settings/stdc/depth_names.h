#pragma once

#include <string>
#include <vector>

#include "support/types.h"

namespace stdc {

struct DepthName {
  u32 depth;
  std::string name;
};

// The depths that a compressor offers, from its depth flags, as the user reads them. The resource
// file with the names must be open.
std::vector<DepthName> DepthNames(u32 depthFlags);

}  // namespace stdc
