#pragma once

#include "export/movie/exporter.h"

namespace exporting {

// What the exporter's settings answer for tracks of a kind, 'vide' or 'soun', as they are at the
// time of the question.
SettingsQuery QueryFor(MovieExporter& exporter, FourCC kind);

}  // namespace exporting
