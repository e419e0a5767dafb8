#pragma once

#include "standin/sound/property_answer.h"

// What this host tells of formats and layouts; host/audio_converters.h lists the ids. 'fmti' is not
// among them, since it changes a value that it is given.
MaybeAnswer FormatProperty(FourCC id, std::span<const u8> specifier);
