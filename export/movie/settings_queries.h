#pragma once

#include "export/movie/exporter.h"

namespace exporting {

// What the exporter's settings answer for tracks of a kind, 'vide' or 'soun', as they are at the
// time of the question.
SettingsQuery QueryFor(MovieExporter& exporter, FourCC kind);
// The same for what is read from a movie, which settles what the settings leave open.
SettingsQuery QueryFor(MovieExporter& exporter, FourCC kind, const Selection& source);

}  // namespace exporting
