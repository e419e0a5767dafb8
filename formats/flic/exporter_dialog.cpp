/*
 * Runs the settings dialog of the FLC export. Show turns a Choices value into item states and
 * Apply changes that value at a hit, so it is the one state that the two share. It begins as a
 * copy of the caller's settings and is written back after a success.
 */
#include "formats/flic/exporter_dialog.h"

#include "dialogs/frame_rate_dialog.h"
#include "dialogs/frame_rate_field.h"
#include "dialogs/resource_texts.h"

namespace flic {
namespace {

constexpr i16 kDialog = -19172, kUsualRates = -19173;
// The numbers must agree with the items of the dialog resource. They count up from 3 to 8 and go
// on from 10 to 12, leaving out 9.
enum Item : i16 {
  kColoursTitle = 3,
  kOptimalButton,
  kOwnTableButton,
  kStandardButton,
  kColoursFrame,
  kRateTitle,
  kRateField = 10,
  kRatePopup,
  kRateFrame,
};

struct Choices {
  ExportSettings::Colours colours;
  FrameRateField rate;
};

ItemStates Show(const Choices& choices) {
  // All three buttons compare with the same value, so no two can be on together.
  ItemStates states = {
      {.item = kOptimalButton, .value = choices.colours == ExportSettings::kOptimal},
      {.item = kOwnTableButton, .value = choices.colours == ExportSettings::kOwnTable},
      {.item = kStandardButton, .value = choices.colours == ExportSettings::kStandard},
      {.item = kColoursFrame, .title = kColoursTitle},
      {.item = kRateFrame, .title = kRateTitle}};
  Append(states, choices.rate.Show());
  return states;
}

Reaction Apply(Choices& choices, const Hit& hit) {
  if (hit.item == kOptimalButton) choices.colours = ExportSettings::kOptimal;
  if (hit.item == kOwnTableButton) choices.colours = ExportSettings::kOwnTable;
  if (hit.item == kStandardButton) choices.colours = ExportSettings::kStandard;
  // The rate field sees each hit, even one on a colour button, because its reaction is the answer
  // for the whole dialog.
  return choices.rate.Apply(hit);
}

}  // namespace

Status RunExportDialog(Instance exporter, ExportSettings& settings) {
  ModalDialog dialog(exporter, kDialog);
  Choices choices{settings.colours,
                  {{kRateField, kRatePopup, ResourceTexts(kUsualRates)}, settings.frameRate}};
  // Both functions refer to the local choices, so a change made by Apply is what Show reports
  // next.
  const Status status = RunFrameRateDialog(
      dialog, kRateField, [&] { return Show(choices); },
      [&](const Hit& hit) { return Apply(choices, hit); });
  if (status == kSuccess) settings = {choices.colours, choices.rate.Rate()};
  return status;
}

}  // namespace flic
