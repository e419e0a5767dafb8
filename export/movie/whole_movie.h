#pragma once

#include "export/movie/exporter.h"

namespace exporting {

// Selector 136: exports a movie through data sources of the exporter's own making, in place of
// those that were added. kNoTrack when neither sound nor video is there and wanted.
ComponentResult ExportMovie(MovieExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                            Track track, i32 start, i32 duration);

}  // namespace exporting
