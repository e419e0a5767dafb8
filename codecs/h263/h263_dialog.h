/*
 * Turns the settings into the states of the dialog's items, and a hit on an item back into a
 * change of the settings. No state is kept here: the box for a fixed size is derived from the size
 * class, so the two cannot disagree.
 */
#pragma once

#include "codecs/h263/settings.h"
#include "dialogs/item_states.h"

// The compressor's options dialog.
namespace h263 {

constexpr i16 kOptionsDialog = -19127;
enum OptionsItem : i16 { kFixedSizeBox = 3, kCifButton, kQcifButton, kSubQcifButton, kRefreshBox };

inline ItemStates ShowOptions(const Settings& settings) {
  const bool isFixed = settings.sizeClass != SizeClass::kBySource;
  const auto button = [&](i16 item, SizeClass size) {
    return ItemState{.item = item, .value = settings.sizeClass == size, .dimmed = !isFixed};
  };
  return {{.item = kFixedSizeBox, .value = isFixed},
          button(kCifButton, SizeClass::kCif),
          button(kQcifButton, SizeClass::kQcif),
          button(kSubQcifButton, SizeClass::kSubQcif),
          {.item = kRefreshBox, .value = settings.gradualRefresh}};
}

inline Reaction ApplyHit(Settings& settings, const Hit& hit) {
  SizeClass& size = settings.sizeClass;
  // Ticking the box has to name some size, so it begins with QCIF; clearing it forgets the chosen
  // one.
  if (hit.item == kFixedSizeBox) size = hit.value ? SizeClass::kQcif : SizeClass::kBySource;
  if (hit.item == kCifButton) size = SizeClass::kCif;
  if (hit.item == kQcifButton) size = SizeClass::kQcif;
  if (hit.item == kSubQcifButton) size = SizeClass::kSubQcif;
  if (hit.item == kRefreshBox) settings.gradualRefresh = hit.value;
  return {};
}

}  // namespace h263
