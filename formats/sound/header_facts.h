#pragma once

#include "formats/sound/codec_parameters.h"
#include "formats/sound/file_headers.h"

// Asks the host what a file's header has to say of a sound. Both throw std::bad_alloc.
namespace soundfile {

Status GatherHeaderFacts(const CodecParameters& sound, FileSound& facts);
// kBadParameter for packets that vary in size: no reader could find them again.
Status GatherHeaderFacts(const exporting::StreamSound& sound, FileSound& facts);

}  // namespace soundfile
