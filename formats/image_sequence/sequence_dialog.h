#pragma once

#include "formats/image_sequence/sequence_export.h"

namespace image_sequence {

// Lets the user choose the format of the images, their rate, which must be set, and their names.
// Only OK changes the settings.
Status RunExportDialog(Instance exporter, Settings& settings);

}  // namespace image_sequence
