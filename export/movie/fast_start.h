#pragma once

#include "export/data_file.h"
#include "export/movie/export_progress.h"
#include "export/movie/exporter.h"

namespace exporting {

// Writes the movie of one file into another with its header in front, in the exporter's save style.
// A failure leaves nothing of the new file behind.
Status Flatten(const MovieExporter& exporter, DataRef written, DataRef destination,
               ExportProgress& progress);

}  // namespace exporting
