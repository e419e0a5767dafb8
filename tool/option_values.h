#pragma once

#include <optional>
#include <string_view>

#include "support/types.h"

// What users write behind the options of the command.

// Up to four letters, filled up with spaces; 0 for anything else.
FourCC ReadCode(std::string_view text);
std::optional<u32> ReadQuality(std::string_view text);
inline constexpr const char* kQualityValues = "a whole number from 0 to 1024";
// Frames a second, up to 512; 0 for anything else.
Fixed ReadFrameRate(const char* text);
