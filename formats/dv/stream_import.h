#pragma once

#include <optional>

#include "export/data_file.h"
#include "formats/dv/cadence.h"
#include "formats/importing.h"

namespace dv {

// Where a stream lies in its data; an end of 0 is that of the data.
struct StreamExtent {
  u64 begin = 0, end = 0;
};

// What clients may ask about the sound of an imported stream.
struct ImportedSound {
  SoundKind kind;
  System system;
  Cadence cadence;  // as it stands at the first frame
};

// Adds a video track and, if the first frame has sound, a sound track. The samples of both are the
// whole frames, where they lie.
Status ImportStream(exporting::DataRef file, StreamExtent extent,
                    const formats::ImportRequest& request, formats::ImportOutcome& outcome,
                    std::optional<ImportedSound>& sound);

}  // namespace dv
