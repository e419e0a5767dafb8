#pragma once

#include "export/data_file.h"
#include "formats/avi/settings.h"
#include "formats/exporter.h"

namespace avi {

struct AviExporter : formats::Exporter {
  Settings settings;
  Fixed movieRate = 0;  // frames a second that suit the movie, while one is exported
};

// The child's sources answer our questions from its settings and choose their time scale by them,
// so it needs these before it makes any.
Status ShareSettings(const AviExporter& exporter);

// Writes the newest source of each kind. An older file is kept until both have delivered.
Status WriteAvi(AviExporter& exporter, exporting::DataRef destination);

}  // namespace avi
