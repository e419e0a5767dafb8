/*
 * Turns depth flags into names from a string resource, in the order of kDepths. Where the flags
 * leave little to tell apart, the names say just colours or grays, and DepthMenu then adds its two
 * leading entries if more than one name is left.
 */
#include "settings/depth_names.h"

#include <bit>

#include "dialogs/resource_texts.h"
#include "host/image_records.h"

namespace settings {

namespace {

constexpr i16 kNames = -19071, kBestDepth = 1, kSeparator = 2, kAnyColours = 3, kAnyGrays = 4;

using enum CodecTraits::DepthFlag;

// A gray depth is its number of bits plus 32, so 34 is two bits of gray; name is an index into the
// strings.
struct Depth {
  u32 flag, depth;
  i16 name;
};
constexpr Depth kDepths[] = {
    {kDepth1, 1, 5},  {kGray2, 34, 6},  {kDepth2, 2, 7},    {kGray4, 36, 8},    {kDepth4, 4, 9},
    {kGray8, 40, 10}, {kDepth8, 8, 11}, {kDepth16, 16, 12}, {kDepth24, 24, 13}, {kDepth32, 32, 14},
};

}  // namespace

std::vector<DepthName> DepthNames(u32 depthFlags) {
  // With one depth in colours, one in grays, or one of each, its number says nothing of use.
  const bool few = std::popcount(depthFlags & kColourDepths) <= 1 &&
                   std::popcount(depthFlags & kGrayDepths) <= 1;
  std::vector<DepthName> names;
  for (const auto& [flag, depth, name] : kDepths) {
    if (!(depthFlags & flag)) continue;
    const bool isColour = flag & kColourDepths;
    const i16 text = !few ? name : isColour ? kAnyColours : kAnyGrays;
    // With few depths, colours go to the front: for kGray4 and kDepth8 the table meets the gray
    // first, yet it ends up second.
    names.insert(few && isColour ? names.begin() : names.end(),
                 {depth, ResourceText(kNames, text).substr(0, 32)});
  }
  return names;
}

std::vector<DepthName> DepthMenu(u32 depthFlags, bool withBestDepth) {
  std::vector<DepthName> menu = DepthNames(depthFlags);
  if (withBestDepth && menu.size() > 1)
    menu.insert(menu.begin(),
                {{0, ResourceText(kNames, kBestDepth)}, {0, ResourceText(kNames, kSeparator)}});
  return menu;
}

}  // namespace settings
