#pragma once

#include "codecs/dv/frame_headers.h"
#include "dialogs/item_states.h"

// The compressor's two choices: a panel in a client's dialog, or in its own behind two buttons.
// Items count from the last one before the panel.
namespace dv {

constexpr i16 kOptionsResource = -19110;  // dialog and panel
constexpr i16 kItemsBeforeOwnPanel = 2;
constexpr i16 kScanPopup = 1, kAspectPopup = 2;
constexpr int kProgressiveEntry = 2, kWideEntry = 2;

inline ItemStates ShowPanel(const PictureFlags& flags, i16 itemsBefore) {
  return {
      {.item = static_cast<i16>(itemsBefore + kScanPopup),
       .value = flags.progressive ? kProgressiveEntry : 1},
      {.item = static_cast<i16>(itemsBefore + kAspectPopup), .value = flags.wide ? kWideEntry : 1}};
}

inline Reaction ApplyHit(PictureFlags& flags, const Hit& hit, i16 itemsBefore) {
  if (hit.item == itemsBefore + kScanPopup) flags.progressive = hit.value == kProgressiveEntry;
  if (hit.item == itemsBefore + kAspectPopup) flags.wide = hit.value == kWideEntry;
  return {};
}

}  // namespace dv
