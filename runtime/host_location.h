#pragma once

#include <string>

#include "runtime/system.h"

// The host's own key under the local machine's.
inline constexpr char kHostKey[] = "Software\\Brindle Computer, Inc.\\Lumetra";

// Where the host's files lie: beside a host that is loaded already, else where the registry says,
// else in the system folder. Folders end in a separator; empty means that there is none.
std::string GetHostFolder();
std::string GetHostExtensionsFolder();

// Loads a library from the host's folder, else from its extensions folder; null when neither has
// it.
HMODULE LoadHostLibrary(const std::string& fileName);

// Opens a key under the given root, and one that the local machine lacks under the current user.
LONG OpenRegistryKey(HKEY root, const char* subKey, REGSAM access, HKEY* key);

// A text value of an open key, empty when it is missing or longer than a path may be.
std::string ReadRegistryText(HKEY key, const char* name);
