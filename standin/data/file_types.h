#pragma once

#include <filesystem>

#include "host/files.h"

// Types and creators of files. No file system here keeps them, so they last as long as the process.

FileTypeInfo& TypeOfFile(const std::filesystem::path& path);  // zeros until set
void ForgetTypeOfFile(const std::filesystem::path& path);
