#pragma once

#include "export/data_file.h"
#include "formats/decoded_picture.h"
#include "formats/exporter.h"
#include "formats/flic/flic_settings.h"

namespace flic {

// Samples the source at the frame rate, which is positive, and writes the pictures as an FLC file.
Status Export(const formats::Exporter& exporter, const ExportSettings& settings,
              const formats::DataSource& video, formats::OutputSize size, exporting::DataRef file);

}  // namespace flic
