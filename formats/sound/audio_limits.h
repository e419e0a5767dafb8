#pragma once

#include "host/types.h"
#include "support/status.h"

// Tells an instance of StdAudio what a type of file can carry. Both throw std::bad_alloc.
namespace soundfile {

Status LimitAudioSettings(FourCC fileType, Instance settings);

// The layouts of an AIFF file, among them the source's channels as they are; 0 without a source.
Status OfferAiffLayouts(Instance settings, u32 discreteChannels);

}  // namespace soundfile
