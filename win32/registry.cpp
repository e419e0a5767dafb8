/*
 * Serves read-only registry queries from a text file. Opening a key reads the whole file and
 * gathers the matching lines into a new RegistryKey. Queries then look only there, so later edits
 * of the file show only after another open.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <vector>

#include "win32/windows.h"

// The registry is the text file that the environment variable LUMETRA_REGISTRY names; without one
// it is empty. Each line holds one value, its parts divided by " | ":
//
//   HKEY_LOCAL_MACHINE | Software\Brindle Computer, Inc.\Lumetra | LMSysDir | Z:\opt\lumetra

struct RegistryKey {
  std::vector<std::pair<std::string, std::string>> values;
};

namespace {

std::vector<std::string> Split(const std::string& line) {
  std::vector<std::string> parts;
  for (std::size_t from = 0;;) {
    const std::size_t to = line.find(" | ", from);
    // For the last part the count is far too large, and substr stops at the end of the line.
    parts.push_back(line.substr(from, to - from));
    if (to == std::string::npos) return parts;
    from = to + 3;
  }
}

}  // namespace

LONG RegOpenKeyExA(HKEY root, const char* subKey, DWORD, REGSAM, HKEY* key) {
  const char* fileName = std::getenv("LUMETRA_REGISTRY");
  std::ifstream file(fileName ? fileName : "");
  const std::string rootName =
      root == HKEY_LOCAL_MACHINE ? "HKEY_LOCAL_MACHINE" : "HKEY_CURRENT_USER";
  RegistryKey found;
  for (std::string line; std::getline(file, line);) {
    const std::vector<std::string> parts = Split(line);
    if (parts.size() == 4 && parts[0] == rootName && parts[1] == subKey)
      found.values.emplace_back(parts[2], parts[3]);
  }
  // A key exists only through its values, so one without any is not found and *key stays unset.
  if (found.values.empty()) return ERROR_FILE_NOT_FOUND;
  *key = new RegistryKey(std::move(found));
  return ERROR_SUCCESS;
}

LONG RegQueryValueExA(HKEY key, const char* name, DWORD*, DWORD*, BYTE* data, DWORD* size) {
  const auto value = std::find_if(key->values.begin(), key->values.end(),
                                  [&](const auto& each) { return each.first == name; });
  if (value == key->values.end()) return ERROR_FILE_NOT_FOUND;
  // For "Z:\opt\lumetra" needed is 15, terminator included; with room for 10, *size becomes 15 and
  // data stays untouched.
  const DWORD needed = static_cast<DWORD>(value->second.size() + 1), room = *size;
  *size = needed;
  if (needed > room) return ERROR_MORE_DATA;
  std::memcpy(data, value->second.c_str(), needed);
  return ERROR_SUCCESS;
}

// Takes only keys from RegOpenKeyExA, once each; the two roots are numbers, not objects.
LONG RegCloseKey(HKEY key) {
  delete key;
  return ERROR_SUCCESS;
}
