#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "tool/ppm.h"

// The files that commands name. Whatever fails here has been told to the user.

// Tells "lumetra: SUBJECT: REASON", and answers the exit code of a failure.
int Fail(std::string_view subject, std::string_view reason);

std::optional<std::string> ReadWholeFile(const char* name);
std::optional<Picture> ReadPpmFile(const char* name);
bool WriteWholeFile(const char* name, std::span<const u8> bytes);
