/*
 * Turns the depth and colour table of the settings into an offscreen, with the test image's frame
 * as the fallback for a missing rectangle.
 */
#include "settings/stdc/handlers.h"

namespace stdc {

// An offscreen in whose colours the settings can compress.
ComponentResult NewOffscreen(Settings* settings, Offscreen* world, const Rect* rect, u32 flags) {
  if (!world) return kBadParameter;
  *world = nullptr;
  const auto sptl = settings->chain.Read<SptlRecord>('sptl');
  if (!sptl) return kInformationUnsupported;
  if (!rect) {
    if (settings->testImage.source.kind == Source::kNone) return kBadParameter;
    rect = &settings->testImage.frame;
  }

  i16 depth = sptl->depth;
  OwnedHandle grays;
  ColourTable colours = nullptr;
  // Depths 33 to 40 mean grays, so 40 becomes 8 bits with the standard gray table.
  if (depth == 0 || depth == 24) {
    depth = 32;
  } else if (depth > 32 && depth <= 40) {
    grays.Reset(HostColourTableGetStandard(depth));
    colours = grays.Get();
    depth -= 32;
  } else if (settings->colourTable) {
    const int entries = static_cast<ColourTableRecord*>(*settings->colourTable.Get())->size + 1;
    // The client's table is used only where its size suits the depth: 17 or more entries for 8
    // bits, 5 to 16 for 4.
    if ((depth == 8 && entries > 16) || (depth == 4 && entries > 4 && entries <= 16))
      colours = settings->colourTable.Get();
  }
  if (const Status status = HostOffscreenNew(world, depth, rect, colours, nullptr, flags))
    return status;
  if (sptl->depth == 32) (*HostOffscreenPixmap(*world))->componentCount = 4;
  return 0;
}

}  // namespace stdc
