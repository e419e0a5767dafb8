/*
 * Lets the user pick one of nine bit rates in a modal dialog: Show turns the current rate into a
 * popup entry, and Apply turns the chosen entry back into a rate.
 */
#include "codecs/audio/qdm2/qdm2_dialog.h"

#include <algorithm>
#include <array>

#include "dialogs/dialog_runner.h"

namespace audio::qdm2 {
namespace {

constexpr i16 kDialog = -18917, kRatePopup = 3;
constexpr std::array kMenuRates{8000, 10000, 12000, 16000, 20000, 24000, 32000, 40000, 48000};

ItemStates Show(i32 bitRate) {
  const auto found = std::ranges::find(kMenuRates, bitRate);
  // Entries count from 1: 8000 is entry 1, 48000 is entry 9, and a rate outside the menu shows as
  // 0.
  const auto entry = found == kMenuRates.end() ? 0 : found - kMenuRates.begin() + 1;
  return {{.item = kRatePopup, .value = static_cast<int>(entry)}};
}

Reaction Apply(i32& bitRate, const Hit& hit) {
  if (hit.item == kRatePopup && hit.value >= 1 && hit.value <= std::ssize(kMenuRates))
    bitRate = kMenuRates[hit.value - 1];
  return {};
}

}  // namespace

void AskForBitRate(Instance self, i32& bitRate) {
  ModalDialog dialog(self, kDialog, nullptr, kPlainDialog);
  RunDialog(dialog, bitRate, Show, Apply);
}

}  // namespace audio::qdm2
