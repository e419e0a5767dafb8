/*
 * Lets the user edit the export settings in a modal dialog. ExportChoices works on a copy: Apply
 * enters each hit into it, and Show derives the state of the items from it. Both go by Settings,
 * which lays the sound that professional formats prescribe over the user's own choice. The
 * caller's settings are replaced only when the dialog ends with success.
 */
#include "formats/dv/exporter_dialog.h"

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_runner.h"
#include "dialogs/popup_values.h"

namespace dv {
namespace {

constexpr i16 kDialog = -19174;
// Rates are 16.16 fixed point, and 48000 << 16 is beyond a signed 32-bit integer, hence the
// unsigned values.
constexpr u32 kProfessionalRate = 48000u << 16;
constexpr PopupValues<u32, 3> kRates{32000u << 16, 44100u << 16, kProfessionalRate};
constexpr PopupValues<FourCC, 3> kFormats{kConsumer, kProfessional, kProfessional50};
constexpr PopupValues<FourCC, 2> kScalings{'lett', 'trim'};

bool PrescribesSound(FourCC format) { return format == kProfessional || format == kProfessional50; }

}  // namespace

ExportChoices::ExportChoices(const ExportSettings& stored, bool offersProfessional50)
    : settings_(stored), scalingShown_(stored.scaling) {
  if (stored.format == kProfessional50 && !offersProfessional50) settings_.format = kConsumer;
  // The popup needs an entry even while scaling is off, so it falls back to the first, 'lett'.
  if (!kScalings.Has(scalingShown_)) scalingShown_ = kScalings.At(1);
  settings_ = Settings();
}

// The prescribed sound goes into the result and not into settings_. A user who tries a
// professional format and returns therefore finds the earlier rate and lock again.
ExportSettings ExportChoices::Settings() const {
  ExportSettings settings = settings_;
  if (PrescribesSound(settings.format)) {
    settings.lockedSound = true;
    settings.soundRate = kProfessionalRate;
  }
  return settings;
}

ItemStates ExportChoices::Show() const {
  const ExportSettings shown = Settings();
  const bool isPrescribed = PrescribesSound(shown.format), scales = kScalings.Has(shown.scaling);
  return {{.item = k525Button, .value = shown.is525},
          {.item = k625Button, .value = !shown.is525},
          {.item = kLockBox, .value = shown.lockedSound, .dimmed = isPrescribed},
          {.item = kRatePopup, .value = kRates.EntryOf(shown.soundRate), .dimmed = isPrescribed},
          {.item = kFormatPopup, .value = kFormats.EntryOf(shown.format)},
          {.item = kScanPopup, .value = shown.progressive + 1},
          {.item = kShapePopup, .value = shown.wide + 1},
          {.item = kScalingPopup, .value = kScalings.EntryOf(scalingShown_), .dimmed = !scales},
          {.item = kScalingBox, .value = scales}};
}

Reaction ExportChoices::Apply(const Hit& hit) {
  if (hit.item == k525Button || hit.item == k625Button) settings_.is525 = hit.item == k525Button;
  if (hit.item == kLockBox) settings_.lockedSound = hit.value;
  if (hit.item == kRatePopup) settings_.soundRate = kRates.At(hit.value);
  if (hit.item == kFormatPopup) settings_.format = kFormats.At(hit.value);
  if (hit.item == kScanPopup) settings_.progressive = hit.value == 2;
  if (hit.item == kShapePopup) settings_.wide = hit.value == 2;
  if (hit.item == kScalingPopup) settings_.scaling = scalingShown_ = kScalings.At(hit.value);
  // Switching the box off leaves scalingShown_ alone, so switching it on again brings back the
  // same entry.
  if (hit.item == kScalingBox) settings_.scaling = hit.value ? scalingShown_ : 0;
  return {};
}

Status RunExportDialog(Instance exporter, bool offersProfessional50, ExportSettings& settings) {
  ModalDialog dialog(exporter, kDialog);
  if (dialog.Failure()) return dialog.Failure();
  // The entry removed is the last one, so the numbers of the others still match kFormats.
  if (!offersProfessional50)
    RemovePopupEntry(dialog.Get(), kFormatPopup, kFormats.EntryOf(kProfessional50));
  ExportChoices choices(settings, offersProfessional50);
  const Status status = RunDialog(dialog, choices, std::mem_fn(&ExportChoices::Show),
                                  std::mem_fn(&ExportChoices::Apply));
  if (status == kSuccess) settings = choices.Settings();
  return status;
}

}  // namespace dv
