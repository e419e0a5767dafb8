#pragma once

#include <array>

#include "dialogs/item_states.h"
#include "host/settings_calls.h"

// The size dialog's working copy, and its rules. Nothing here calls the host.
namespace stdc {

// Of size_dialog.lmr. Each frame is followed by its title.
constexpr i16 kSizeDialog = -19170, kPresetPopup = 3, kSwatch = 41;
constexpr i16 kSizeFrames[] = {18, 27, 44};

class SizeChoices {
 public:
  SizeChoices(const SizeSettingsRecord& record, i32 sourceWidth, i32 sourceHeight);

  SizeSettingsRecord Record() const;

  // The swatch has its colour as its value: 0xRRGGBB.
  ItemStates States() const;
  Reaction Apply(const Hit& hit);

  RGBColour colour{};

 private:
  struct Measure {
    u32 unit;
    i32 value;
    std::string text;  // has fewer digits
  };

  void Take(const SizeSettingsRecord& record);
  void Set(int index, u32 unit, i32 value);
  void Convert(int index, u32 unit);

  std::array<i32, 2> source_;  // across and down
  std::array<Measure, SizeSettingsRecord::kValues> measures_{};
  int preset_;  // an entry of the menu
};

}  // namespace stdc
