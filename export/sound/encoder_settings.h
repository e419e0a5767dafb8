#pragma once

#include "host/owned_handle.h"
#include "host/sound.h"

// Some sound cannot be decoded without the settings with which it was encoded. Where nobody chose
// any, they are those that the encoder takes by itself.
namespace exporting {

// Null for sound that does without. The rate is in Hz.
Status AskEncoderForSettings(FourCC format, f64 sampleRate, u32 channels, OwnedHandle& settings);

// Adds them to the description of an output that has none.
Status CompleteCodecSettings(SoundDescHandle description);

}  // namespace exporting
