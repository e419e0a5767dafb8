#pragma once

#include "dialogs/item_states.h"
#include "settings/stdc/dialog/choices.h"

// What the items show of the choices.
namespace stdc {

// All that decides it besides them.
struct Appearance {
  std::string spatialQuality, temporalQuality, frameRate, otherRate, sourceRate, frames, unit,
      options;
  std::string clientButton;  // empty without one
  i32 depthRowHeight = 0, qualityRowHeight = 0;

  bool codecHasDialog = false;
  bool optionHeld = false;  // the client's button then stands for that dialog
  bool showsTemporalQuality = false;

  bool ButtonOpensCodecDialog() const {
    return codecHasDialog && (clientButton.empty() || optionHeld);
  }
};

ItemStates StatesOf(const Choices& choices, const Appearance& appearance);

}  // namespace stdc
