/*
 * Answers version queries by opening the library asked about and copying its two words into a
 * VS_FIXEDFILEINFO. Callers ask for the size, fetch the block into their own buffer, then let
 * VerQueryValueA point into it. The first two steps each open and close the library.
 */
#include <dlfcn.h>

#include <cstring>

#include "win32/paths.h"
#include "win32/windows.h"

// A library says its version through two exported words, LumetraFileVersion (file_version.cpp).
// The system calls itself Windows 10.

namespace {

bool ReadVersion(const char* path, VS_FIXEDFILEINFO* version) {
  void* module = dlopen(ToNativePath(path).c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!module) return false;
  const auto* words = static_cast<const u32*>(dlsym(module, "LumetraFileVersion"));
  if (words) *version = {0xFEEF04BD, 0x10000, words[0], words[1]};
  dlclose(module);
  return words != nullptr;
}

}  // namespace

DWORD GetFileVersionInfoSizeA(const char* path, DWORD*) {
  VS_FIXEDFILEINFO version;
  return ReadVersion(path, &version) ? sizeof version : 0;
}

BOOL GetFileVersionInfoA(const char* path, DWORD, DWORD size, void* information) {
  VS_FIXEDFILEINFO version;
  if (size < sizeof version || !ReadVersion(path, &version)) return FALSE;
  std::memcpy(information, &version, sizeof version);
  return TRUE;
}

// The result points into information and lasts only as long as that buffer.
BOOL VerQueryValueA(const void* information, const char* block, void** value, UINT* size) {
  if (std::strcmp(block, "\\") != 0) return FALSE;
  *value = const_cast<void*>(information);
  *size = sizeof(VS_FIXEDFILEINFO);
  return TRUE;
}

BOOL GetVersionExA(OSVERSIONINFOA* version) {
  version->dwMajorVersion = 10;
  version->dwMinorVersion = 0;
  version->dwPlatformId = VER_PLATFORM_WIN32_NT;
  return TRUE;
}
