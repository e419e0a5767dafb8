#pragma once

#include "export/sources/movie_source.h"

namespace exporting {

// Sound as the exporter of sound resources gives it, portion by portion: the samples of one track
// as they are stored where it can, else its mix. kNoTrack when that exporter finds none.
Status OpenExportedSoundSource(const Selection& selection, MovieSource::Manner manner,
                               SettingsQuery settings, OwnedSource& source);

}  // namespace exporting
