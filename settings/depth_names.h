#pragma once

#include <string>
#include <vector>

#include "support/types.h"

// The depths that a compressor offers, from its depth flags, as the user reads them. The resource
// file with the names must be open.
namespace settings {

struct DepthName {
  u32 depth;
  std::string name;
};

std::vector<DepthName> DepthNames(u32 depthFlags);

// Where there is a choice, a menu may begin with the best depth and a separator, both of depth 0.
std::vector<DepthName> DepthMenu(u32 depthFlags, bool withBestDepth);

}  // namespace settings
