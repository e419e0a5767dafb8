#include <cstdlib>
#include <cstring>
#include <string>

#include "win32/windows.h"

// Variables are those of the process, but for PATH: its Windows form would keep the process from
// finding programs, so it is LUMETRA_PATH here.

namespace {
const char* NativeName(const char* name) {
  return std::strcmp(name, "PATH") == 0 ? "LUMETRA_PATH" : name;
}
}  // namespace

DWORD GetEnvironmentVariableA(const char* name, char* value, DWORD size) {
  const char* text = std::getenv(NativeName(name));
  if (!text) return 0;
  const std::size_t length = std::strlen(text);
  if (length >= size) return static_cast<DWORD>(length + 1);
  std::memcpy(value, text, length + 1);
  return static_cast<DWORD>(length);
}

BOOL SetEnvironmentVariableA(const char* name, const char* value) {
  return setenv(NativeName(name), value, 1) == 0;
}
