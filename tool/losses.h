#pragma once

#include <filesystem>
#include <string>

#include "tool/codec_choice.h"

// Tells what a written file has less of than the movie although the choice does not ask for it, as
// "it has 10 instead of 30 pictures a second"; else empty. The exporter has its settings.
std::string LossIn(const std::filesystem::path& written, const CodecChoice& choice,
                   Instance exporter);
