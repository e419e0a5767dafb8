#pragma once

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>

#include "support/status.h"

// A path that is passed as a text is UTF-8 on every system. These two are the only way between text
// and path: on Windows the standard library's own spoils all letters beyond ASCII.
std::filesystem::path PathOf(std::string_view text);
std::string PathText(const std::filesystem::path& path);

// std::fopen for a path. Places in files have 64 bits with fseeko and ftello, and in the streams of
// <fstream>, which take paths as they are.
std::FILE* OpenStream(const std::filesystem::path& path, const char* mode);

// Why the system would not open a file: kFileNotFound, kDiskFull or kCannotOpenFile.
Status OpenFailure();
// Why the system would not write to a file, or make one: kDiskFull, kFileTooLarge or kWriteFailed.
Status WriteFailure(std::error_code error = {errno, std::generic_category()});

// Whether the path leads to what this process writes its answers to, as /dev/stdout does.
bool IsStandardOutput(const std::filesystem::path& path);

// Whether it is a folder in which this process may make files.
bool CanWriteInto(const std::filesystem::path& folder);
