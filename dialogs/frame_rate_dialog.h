#pragma once

#include "dialogs/dialog_runner.h"
#include "dialogs/key_filters.h"
#include "dialogs/number_fields.h"

// RunDialogItems for a dialog whose only field is a FrameRateField. Keys that make no number are
// refused; what gets in nevertheless is pointed out at OK.
inline Status RunFrameRateDialog(ModalDialog& dialog, i16 field,
                                 const std::function<ItemStates()>& show,
                                 const std::function<Reaction(const Hit&)>& apply) {
  const auto checkAndApply = [&](const Hit& hit) {
    const bool isNoNumber =
        hit.item == kOkItem &&
        CheckFieldCharacters(dialog.Get(), field, NumberForm::kFixed, Selecting::kFromThereOn);
    return isNoNumber ? Reaction{.refused = true} : apply(hit);
  };
  const auto filter = [](Dialog, Event* event, i16* item) {
    return RefuseOtherCharacters(kDigitsAndPoints, *event, item);
  };
  return RunDialogItems(dialog, show, checkAndApply, {.filter = filter});
}
