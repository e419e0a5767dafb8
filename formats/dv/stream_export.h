#pragma once

#include "export/data_file.h"
#include "formats/dv/export_settings.h"
#include "formats/exporter.h"
#include "host/owned_keelwork.h"

namespace dv {

// The record of a SpitDVC instance.
struct StreamExporter : formats::Exporter {
  ExportSettings settings;
  bool soundThroughOlderConverter = false;
  OwnedKW<KWObject> propertyList;  // made when it is first asked for
};

// Writes the file from the exporter's newest video source and, if it has one, sound source. The
// stream ends with the longer of the two.
Status WriteStream(StreamExporter& exporter, exporting::DataRef file);

}  // namespace dv
