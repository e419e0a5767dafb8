#pragma once

#include "export/data_file.h"
#include "export/movie/exporter.h"

namespace exporting {

// Writes a movie file with a track for each of the exporter's sources that has sound or video. With
// fast start it goes to a temporary file first, and from there to the destination.
Status WriteMovie(MovieExporter& exporter, DataRef destination, bool fastStart);

}  // namespace exporting
