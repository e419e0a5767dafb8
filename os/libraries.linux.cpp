/*
 * Loads libraries and looks up their symbols with the dynamic linker, and finds the folder of the
 * module that contains this code.
 */
#include "os/libraries.h"

#include <dlfcn.h>
#include <link.h>

#include <cstdlib>

void* OpenLibrary(const std::filesystem::path& path, std::string& problem) {
  // RTLD_NOW resolves functions at once, so a missing one is reported here and not at its first
  // call.
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) problem = dlerror();
  return library;
}

void* FindExport(void* library, const char* name) { return dlsym(library, name); }

std::filesystem::path OwnFolder() {
  Dl_info symbol;
  link_map* module = nullptr;
  dladdr1(reinterpret_cast<void*>(&OwnFolder), &symbol, reinterpret_cast<void**>(&module),
          RTLD_DL_LINKMAP);
  // The linker gives the main program an empty name, so its path comes from /proc instead.
  const bool isProgram = !module || !*module->l_name;
  return (isProgram ? std::filesystem::read_symlink("/proc/self/exe")
                    : std::filesystem::absolute(module->l_name))
      .parent_path();
}

void CallBeforeLibrariesEnd(void (*function)()) { std::atexit(function); }
