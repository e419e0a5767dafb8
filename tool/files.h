#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "tool/ppm.h"

// The files that commands name. Whatever fails here has been told to the user.

// Tells "lumetra: SUBJECT: REASON", and answers the exit code of a failure.
int Fail(std::string_view subject, std::string_view reason);

// Whether a new movie may have this name.
bool NamesMovie(std::string_view name);

std::optional<std::string> ReadWholeFile(const char* name);
std::optional<Picture> ReadPpmFile(const char* name);
// An older file is replaced only by a whole one.
bool WriteWholeFile(const char* name, std::span<const u8> bytes);

// Whether both names are of one file, which would be lost.
bool Overwrites(const char* out, const char* in);
