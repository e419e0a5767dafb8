#pragma once

#include <vector>

#include "export/movie/export_progress.h"
#include "export/track_writer.h"

namespace exporting {

using TrackWriters = std::vector<OwnedTrackWriter>;

// Runs passes until all tracks want the final one, and then that. Within a pass the tracks take
// turns, half a second each, so that what is played together lies together in the file.
Status RunPasses(const TrackWriters& tracks, i32 timeScale, i64 duration, ExportProgress& progress);

}  // namespace exporting
