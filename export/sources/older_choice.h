#pragma once

#include "export/sources/movie_source.h"

namespace exporting {

// The sources of the older movie exporter, for 'vide' or 'soun'. They read the only track of that
// kind where nothing is done to it, else the whole movie; kNoTrack when there is none.
Status OpenOlderSource(FourCC kind, Selection selection, bool framesAreScaled,
                       SettingsQuery settings, OwnedSource& source);

}  // namespace exporting
