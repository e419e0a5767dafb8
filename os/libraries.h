#pragma once

#include <filesystem>
#include <string>

// Loads a dynamic library for the life of the process. Null, with a text that names the file and
// the reason, when that cannot be done.
void* OpenLibrary(const std::filesystem::path& path, std::string& problem);

// What a library exports under a name; null when it does not.
void* FindExport(void* library, const char* name);

// The folder of the library or program that this call is linked into.
std::filesystem::path OwnFolder();

// Like std::atexit, but also for a library: the function runs while all other libraries are whole.
void CallBeforeLibrariesEnd(void (*function)());
