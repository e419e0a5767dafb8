#pragma once

#include <string>

#include "tool/codec_choice.h"

// Tells where an export lowers the rate, the depth or the number of channels of the movie's sound
// although the choice does not ask for it; else empty. The exporter has its settings.
std::string SoundLoss(const CodecChoice& choice, Instance exporter);
