#pragma once

#include <functional>

#include "dialogs/item_states.h"
#include "dialogs/modal_dialog.h"

// Runs a dialog that is a working copy and two functions:
//
//   ItemStates Show(const Options& options) {
//     return {{.item = kLoopBox, .value = options.loop},
//             {.item = kCountField, .text = options.count, .dimmed = !options.loop}};
//   }
//   Reaction Apply(Options& options, const Hit& hit) {
//     if (hit.item == kLoopBox) options.loop = hit.value;
//     if (hit.item == kCountField) options.count = hit.text;
//     if (hit.item == kOkItem && !IsCount(options.count))
//       return {.refused = true, .select = kCountField};
//     return {};
//   }
//
//   ModalDialog dialog(self, kDialogId);
//   const Status status = RunDialog(dialog, record->options, Show, Apply);
//
// After each hit the items are made to show the copy, but the field that is being typed in is left
// alone. The dialog's record is the runner's meanwhile.

struct DialogHooks {
  // Gets the events that the default filter leaves, and answers as a DialogFilterProc does.
  std::function<bool(Dialog, Event*, i16* item)> filter = {};
  // Draws each user item that has a state and is no frame, again when that changes. Without it the
  // text is a label.
  std::function<void(Dialog, const ItemState&)> draw = {};
  // Gets all events, before the default filter does.
  std::function<bool(Dialog, Event*, i16* item)> firstFilter = {};
};

// Answers kSuccess after OK, kCancelled, or the failure of the opening or of a reaction.
Status RunDialogItems(ModalDialog& dialog, const std::function<ItemStates()>& show,
                      const std::function<Reaction(const Hit&)>& apply, const DialogHooks& hooks);

// The same on a copy of the value, which OK alone hands over.
template <class Value, class Show, class Apply>
Status RunDialog(ModalDialog& dialog, Value& value, Show show, Apply apply,
                 const DialogHooks& hooks = {}) {
  Value copy = value;
  const Status status = RunDialogItems(
      dialog, [&] { return show(std::as_const(copy)); },
      [&](const Hit& hit) { return apply(copy, hit); }, hooks);
  if (status == kSuccess) value = std::move(copy);
  return status;
}
