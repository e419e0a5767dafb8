#include "runtime/library_entry.h"

#include "host/components.h"
#include "host/resources.h"
#include "runtime/resource_chain.h"
#include "support/exported.h"
#include "support/no_throw.h"

namespace {
HMODULE moduleInstance;
}

HMODULE GetModuleInstance() { return moduleInstance; }

// Nothing else may happen while the system loads the library.
extern "C" BOOL WINAPI DllMain(HINSTANCE instance, DWORD, void*) {
  moduleInstance = instance;
  return TRUE;
}

// The host takes the library in.
EXPORTED Status NINI_Proc() {
  return WithoutThrowing([] {
    InitResourceChain(GetModuleInstance(), kLoadPlainLibrary | kLoadLocalizedLibrary);
    HostComponentRegisterResourceFile(HostCurrentResourceFile());
    return kSuccess;
  });
}

// The host lets the library go.
EXPORTED Status TINI_Proc() {
  ReleaseResourceChain(GetModuleInstance());
  return kSuccess;
}
