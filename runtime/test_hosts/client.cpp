#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "host/components.h"
#include "host/keelwork.h"
#include "host/memory.h"

// A client in a process of its own. Its arguments are done in order, each with a line of output.

namespace {

void Do(const char* what, const char* operand) {
  if (std::strcmp(what, "call") == 0) {
    std::printf("%d\n", HostMemoryErrorA());
  } else if (std::strcmp(what, "constant") == 0) {
    void* const* constant = static_cast<void**>(HostGatedSymbolLookup("kKWBooleanTrue"));
    std::printf("%s\n", !constant ? "none" : *constant ? "value" : "null");
  } else if (std::strcmp(what, "path") == 0) {
    const char* path = std::getenv("LUMETRA_PATH");
    std::printf("%s\n", path ? path : "");
  } else if (std::strcmp(what, "registry") == 0) {
    setenv("LUMETRA_REGISTRY", operand, 1);
    std::puts("set");
  } else if (std::strcmp(what, "load") == 0) {
    std::puts(dlopen(operand, RTLD_NOW) ? "loaded" : dlerror());
  } else if (std::strcmp(what, "dispatch") == 0) {
    // The library itself, asked for the version of one of its components.
    void* library = dlopen(operand, RTLD_NOW);
    const auto dispatch = reinterpret_cast<ComponentDispatch>(
        library ? dlsym(library, "JPEG_CComponentDispatch") : nullptr);
    ComponentParamBlock version{0, 0, -4, {}};
    std::printf("%d\n", dispatch ? dispatch(&version, nullptr) : -1);
  }
}

}  // namespace

int main(int count, char** arguments) {
  for (int i = 1; i + 1 < count; i += 2) Do(arguments[i], arguments[i + 1]);
}
