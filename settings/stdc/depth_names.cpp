/*
 * Turns a compressor's depth flags into menu entries, with a name for each depth when there are
 * several in colours or several in grays to tell apart, and general names otherwise.
 */
#include "settings/stdc/depth_names.h"

#include <bit>

#include "host/length_prefixed.h"
#include "host/resources.h"

namespace stdc {

namespace {

constexpr i16 kNames = -19071, kAnyColours = 3, kAnyGrays = 4;

struct Depth {
  u32 flag, depth;
  i16 name;
};
constexpr Depth kDepths[] = {
    {0x1, 1, 5},     {0x100, 34, 6}, {0x2, 2, 7},    {0x200, 36, 8}, {0x4, 4, 9},
    {0x400, 40, 10}, {0x8, 8, 11},   {0x10, 16, 12}, {0x40, 24, 13}, {0x20, 32, 14},
};
// Depth 1 counts among the grays: 0x401 holds two of them and gets names by depth, while 0x420
// gets one general name for colours and one for grays.
constexpr u32 kColourDepths = 0x7E, kGrayDepths = 0x701;

}  // namespace

std::vector<DepthName> DepthNames(u32 depthFlags) {
  // With one depth in colours, one in grays, or one of each, its number says nothing of use.
  const bool few = std::popcount(depthFlags & kColourDepths) <= 1 &&
                   std::popcount(depthFlags & kGrayDepths) <= 1;
  std::vector<DepthName> names;
  for (const auto& [flag, depth, name] : kDepths) {
    if (!(depthFlags & flag)) continue;
    u8 text[256];
    // A length byte and at most 255 characters fill the buffer exactly.
    HostGetIndexedString(text, kNames,
                         !few                   ? name
                         : flag & kColourDepths ? kAnyColours
                                                : kAnyGrays);
    names.push_back({depth, std::string(TextOf(text).substr(0, 32))});
  }
  return names;
}

}  // namespace stdc
