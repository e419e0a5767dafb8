#pragma once

#include "formats/sound/exporter.h"

// Selector 137: a new file from what the exporter's data source delivers. The source has the last
// word on the format. Both throw std::bad_alloc.
namespace soundfile {

// Through the host's older sound converter.
Status WriteViaSoundConverter(const Exporter& exporter, CodecParameters chosen,
                              exporting::DataRef file);

// Through audio converters and the matrix mixer. The codec's settings may be null.
Status WriteViaAudioConverters(const Exporter& exporter, exporting::StreamSound chosen,
                               KWObject codecSettings, exporting::DataRef file);

}  // namespace soundfile
