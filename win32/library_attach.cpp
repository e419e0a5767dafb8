#include <dlfcn.h>

#include "win32/windows.h"

// Windows calls a library's DllMain while it loads and unloads it. This file does so for the
// library that it is linked into.

namespace {

HMODULE ThisModule() {
  Dl_info information;
  if (!dladdr(reinterpret_cast<void*>(&DllMain), &information)) return nullptr;
  void* module = dlopen(information.dli_fname, RTLD_NOW | RTLD_NOLOAD);
  if (module) dlclose(module);
  return module;
}

__attribute__((constructor)) void Attach() { DllMain(ThisModule(), DLL_PROCESS_ATTACH, nullptr); }
__attribute__((destructor)) void Detach() { DllMain(ThisModule(), DLL_PROCESS_DETACH, nullptr); }

}  // namespace
