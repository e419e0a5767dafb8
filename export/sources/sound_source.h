#pragma once

#include "export/export_records.h"
#include "export/sources/movie_source.h"
#include "export/sources/reader_formats.h"

namespace exporting {

// The sound of the track, or the mix of the movie's, as linear PCM; kNoTrack when there is none. It
// is read from the first request's time on, without a break. The records are the exporter's, and
// count as they are at that request.
Status OpenSoundSource(const Selection& selection, SoundForm form, const ExportRecords& records,
                       SettingsQuery settings, OwnedSource& source);

}  // namespace exporting
