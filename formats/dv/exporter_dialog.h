#pragma once

#include "dialogs/item_states.h"
#include "formats/dv/export_settings.h"
#include "host/types.h"

// The exporter's dialog.
namespace dv {

enum ExportItem : i16 {
  k525Button = 4,
  k625Button,
  kLockBox = 7,
  kRatePopup,
  kFormatPopup = 10,
  kScanPopup = 12,
  kShapePopup,
  kScalingPopup,
  kScalingBox,
};

class ExportChoices {
 public:
  ExportChoices(const ExportSettings& stored, bool offersProfessional50);

  ItemStates Show() const;
  Reaction Apply(const Hit& hit);
  // A value that no item can show stays as long as its item is not used.
  ExportSettings Settings() const;

 private:
  ExportSettings settings_;  // with the sound that was last chosen for the consumer format
  FourCC scalingShown_;      // also while scaling is off
};

// Only OK changes the settings.
Status RunExportDialog(Instance exporter, bool offersProfessional50, ExportSettings& settings);

}  // namespace dv
