#pragma once

#include "formats/flic/flic_settings.h"

namespace flic {

// Lets the user choose colours and frame rate, which must be set. Only OK changes the settings.
Status RunExportDialog(Instance exporter, ExportSettings& settings);

}  // namespace flic
