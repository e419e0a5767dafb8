#pragma once

#include "export/questions.h"
#include "host/sound.h"

// Some sound cannot be decoded without the settings with which it was encoded.
namespace exporting {

// Asks for settings that were chosen ('cdec'), as a compressor takes them.
bool AskCodecSettings(Questions& ask, OwnedHandle& settings);

// Makes the settings those with which the encoder writes sound of that rate, in Hz, and channels.
// Before, they are null or were chosen, be it for another sound. Null stays for sound that does
// without.
Status AskEncoderForSettings(FourCC format, f64 sampleRate, u32 channels, OwnedHandle& settings);

// Does so with the settings in the description of an output.
Status CompleteCodecSettings(SoundDescHandle description);

}  // namespace exporting
