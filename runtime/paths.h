#pragma once

#include <string>

#include "runtime/system.h"

// The full path of a loaded module, empty when it cannot be told.
std::string ModulePath(HMODULE module);

// What follows the last "\", the whole path when it has none.
std::string BaseFileName(const std::string& path);

// The path without its extension. In a path with folders only an extension of up to four characters
// counts as one; a dot in a folder's name does not.
std::string StripExtension(const std::string& path);

// True for a file, false for a folder.
bool FileExists(const std::string& path);
