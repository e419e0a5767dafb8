#include "os/libraries.h"

#include <windows.h>

#include "os/files.h"

namespace {

constexpr DWORD kLongestPath = 32767;

HMODULE OwnModule(DWORD hold) {
  HMODULE module = nullptr;
  GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | hold,
                     reinterpret_cast<const wchar_t*>(&OwnModule), &module);
  return module;
}

}  // namespace

void* OpenLibrary(const std::filesystem::path& path, std::string& problem) {
  const HMODULE library = LoadLibraryExW(std::filesystem::path(path).make_preferred().c_str(),
                                         nullptr, LOAD_WITH_ALTERED_SEARCH_PATH);
  const DWORD error = GetLastError();
  if (!library) problem = PathText(path) + ": cannot be loaded, error " + std::to_string(error);
  return library;
}

void* FindExport(void* library, const char* name) {
  return reinterpret_cast<void*>(GetProcAddress(static_cast<HMODULE>(library), name));
}

std::filesystem::path OwnFolder() {
  std::wstring path(kLongestPath, 0);
  path.resize(GetModuleFileNameW(OwnModule(GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT),
                                 path.data(), kLongestPath));
  return std::filesystem::path(path).parent_path();
}

// A library's own atexit runs while Windows unloads it, after all that were loaded later. That of
// the C runtime belongs to the program and runs before; this module has to stay until then. A
// program that ends through another C runtime does not call the function at all.
void CallBeforeLibrariesEnd(void (*function)()) {
  OwnModule(GET_MODULE_HANDLE_EX_FLAG_PIN);
  using AtExit = int (*)(void (*)());
  reinterpret_cast<AtExit>(FindExport(GetModuleHandleW(L"msvcrt.dll"), "atexit"))(function);
}
