#pragma once

#include "export/export_records.h"
#include "export/sources/movie_source.h"
#include "export/sources/reader_formats.h"

namespace exporting {

// The sound of the track, or the mix of the movie's, as linear PCM; kNoTrack when there is none.
// Requests that follow one another get it without a break. Any other begins anew at its time, with
// the exporter's settings and records as they are then.
Status OpenSoundSource(const Selection& selection, SoundForm form, const ExportRecords& records,
                       SettingsQuery settings, OwnedSource& source);

}  // namespace exporting
