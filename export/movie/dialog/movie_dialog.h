#pragma once

#include "export/movie/exporter.h"

namespace exporting {

// Lets the user set up the export of a movie, which may be 0, or of one of its tracks. All of it
// happens on a copy of the exporter's settings, which OK alone hands over.
Status RunExportDialog(MovieExporter& exporter, Movie movie, Track track);

}  // namespace exporting
