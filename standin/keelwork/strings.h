#pragma once

#include <cstdarg>
#include <optional>
#include <span>

#include "standin/keelwork/values.h"

namespace keelwork {

// Nothing for bytes that the encoding does not have.
std::optional<String> Decode(std::span<const u8> bytes, u32 encoding);

// A byte for each unit. One that the encoding does not have becomes lossByte; 0 ends there.
Data Encode(std::u16string_view text, u32 encoding, u8 lossByte);

// Replaces all occurrences and answers their number.
i32 ReplaceAll(String& text, const String& sought, const String& replacement);

// As printf, where "%@" takes a KWObject. Nothing for a conversion that is not known.
std::optional<String> Format(const String& format, std::va_list& values);

}  // namespace keelwork
