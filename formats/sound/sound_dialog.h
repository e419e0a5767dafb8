#pragma once

#include "formats/sound/codec_parameters.h"

namespace soundfile {

// Runs the dialog of StdSound1 with the formats that the type of file can carry, beginning with
// that sound or, for null, with its defaults. After OK the description is what the user chose.
Status AskForSound(FourCC fileType, const CodecParameters* shown, OwnedHandle& description);

}  // namespace soundfile
