#pragma once

#include <cstdio>
#include <filesystem>

#include "support/status.h"

// The files that clients have open, by the references that they hold. Each is an object of the
// host, so that one which is left open is listed.
Status OpenClientFile(const std::filesystem::path& path, const char* mode, i16& fileRef);
std::FILE* FindOpenFile(i16 fileRef);  // null when it is not open
Status CloseClientFile(i16 fileRef);
