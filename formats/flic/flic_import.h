#pragma once

#include "export/data_file.h"
#include "formats/importing.h"

namespace flic {

// Adds a video track whose samples are the frames of the file, where they lie.
Status Import(exporting::DataRef file, const formats::ImportRequest& request,
              exporting::ProgressClient client, formats::ImportOutcome& outcome);

}  // namespace flic
