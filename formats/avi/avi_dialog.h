#pragma once

#include "formats/avi/settings.h"

namespace avi {

// Lets the user choose what of the movie, which may be 0, is exported and by which codecs. Only OK
// changes the settings.
Status RunExportDialog(Instance exporter, Movie movie, Track track, Settings& settings);

}  // namespace avi
