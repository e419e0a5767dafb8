/*
 * Finds, loads and names modules, with the loader's own handles as HMODULE. Paths turn native on
 * the way in and Windows on the way out. LoadLibraryExA takes a reference that FreeLibrary gives
 * back; a handle from GetModuleHandleA carries none and lasts only while something else keeps the
 * module loaded.
 */
#include <dlfcn.h>
#include <link.h>

#include <cstring>
#include <filesystem>

#include "win32/paths.h"
#include "win32/windows.h"

// Modules are shared objects of the dynamic loader.

namespace {

// The loader's handle of a loaded file, without holding it.
HMODULE LoadedModule(const char* nativePath) {
  // RTLD_NOLOAD still counts a reference, which dlclose gives back at once.
  void* module = dlopen(nativePath, RTLD_NOW | RTLD_NOLOAD);
  if (module) dlclose(module);
  return module;
}

}  // namespace

HMODULE LoadLibraryExA(const char* path, HANDLE, DWORD) {
  return dlopen(ToNativePath(path).c_str(), RTLD_NOW | RTLD_LOCAL);
}

BOOL FreeLibrary(HMODULE module) { return module && dlclose(module) == 0; }

HMODULE GetModuleHandleA(const char* name) {
  if (!name) return LoadedModule(nullptr);
  struct Search {
    const char* name;
    std::string path;
  } search{name, {}};
  dl_iterate_phdr(
      [](dl_phdr_info* module, std::size_t, void* context) {
        Search* search = static_cast<Search*>(context);
        const std::filesystem::path path = module->dlpi_name;
        // File names must match exactly, letter case included; 1 ends the walk at the first match.
        if (path.filename() != search->name) return 0;
        search->path = path;
        return 1;
      },
      &search);
  return search.path.empty() ? nullptr : LoadedModule(search.path.c_str());
}

DWORD GetModuleFileNameA(HMODULE module, char* path, DWORD size) {
  link_map* map = nullptr;
  if (!module || size == 0 || dlinfo(module, RTLD_DI_LINKMAP, &map) != 0) return 0;
  std::error_code error;
  const std::filesystem::path native =
      std::filesystem::canonical(*map->l_name ? map->l_name : "/proc/self/exe", error);
  const std::string name = ToWindowsPath(native.string());
  if (error) return 0;
  const std::size_t length = std::min<std::size_t>(name.size(), size - 1);
  std::memcpy(path, name.data(), length);
  path[length] = 0;
  // With size 10, a name of 12 characters is cut to 9 and a terminator, and the result is 10.
  return static_cast<DWORD>(name.size() < size ? length : size);
}

FARPROC GetProcAddress(HMODULE module, const char* name) {
  return reinterpret_cast<FARPROC>(dlsym(module, name));
}
