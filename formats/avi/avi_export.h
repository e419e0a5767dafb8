#pragma once

#include "export/data_file.h"
#include "formats/avi/settings.h"
#include "formats/exporter.h"

namespace avi {

struct AviExporter : formats::Exporter {
  Settings settings;
  Fixed movieRate = 0;  // frames a second, while a movie is exported that has a steady rate
};

// Writes the newest source of each kind. An older file is kept until both have delivered.
Status WriteAvi(const AviExporter& exporter, exporting::DataRef destination);

}  // namespace avi
