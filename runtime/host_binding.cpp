#include "runtime/host_binding.h"

#include "host/runtime_services.h"
#include "runtime/base_libraries.h"
#include "runtime/file_version.h"
#include "runtime/host_location.h"
#include "runtime/system.h"

namespace {

constexpr char kHostName[] = "Lumetra.lms";

using HostDispatcher = HostRoutineAddress (*)(u32 number, const char* name);
using CallWithStorageEntry = ComponentResult (*)(void* storage, ComponentParamBlock* block,
                                                 ComponentHandler handler);

// What the entry points are until the host's own are known.
HostRoutineAddress NoRoutine(u32, const char*) { return nullptr; }
ComponentResult HostNotBound(void*, ComponentParamBlock*, ComponentHandler) {
  return kHostNotBound;
}

struct Binding {
  HMODULE host = nullptr;
  bool armed = true;  // the next host call runs the binder
  HostDispatcher dispatcher = NoRoutine;
  CallWithStorageEntry callWithStorage = HostNotBound;
};
Binding binding;

template <class Entry>
bool FindEntryPoint(const char* name, Entry* entry) {
  const auto address = GetProcAddress(binding.host, name);
  *entry = reinterpret_cast<Entry>(reinterpret_cast<void*>(address));
  return address != nullptr;
}

// All three or none: a host that lacks one stays unbound.
Status ResolveHostEntryPoints() {
  Binding found = binding;
  HostRoutineAddress callComponent;  // also routine 0x10000, which the library calls
  if (!FindEntryPoint("_CallComponentFunctionWithStorage", &found.callWithStorage) ||
      !FindEntryPoint("_CallComponent", &callComponent) ||
      !FindEntryPoint("theLumetraDispatcher", &found.dispatcher))
    return kEntryPointMissing;
  found.armed = false;
  binding = found;
  return kSuccess;
}

void BindHostLibrary() {
  const bool loadedHere = !binding.host;
  if (loadedHere) {
    PrepareBaseLibraries();
    binding.host = LoadHostLibrary(kHostName);
    if (!binding.host) return;
  }
  if (ResolveHostEntryPoints() != kSuccess) return;
  if (loadedHere && HostSupportsRoutine(HostRuntimeIsInitialised.number) &&
      HostRuntimeIsInitialised()) {
    // Another client has taken the host in and keeps it loaded; a second hold would outlive it.
    FreeLibrary(binding.host);
    binding.host = nullptr;
  }
}

void BindWhileArmed() {
  if (binding.armed) BindHostLibrary();
}

// Constants of the base-types library are looked up by name from version 7.0.2 on. An older host
// has none of them, and each reads as null.
void* const kNoConstant = nullptr;
void* NoSymbol(CString) { return const_cast<void**>(&kNoConstant); }

constexpr u32 kSymbolLookup = 0x32028A;
constexpr u32 kPixelBufferTable = 0x34;  // these routines are only called once others were

}  // namespace

HostRoutineAddress FindHostRoutine(u32 number, const char* name) {
  if (number >> 16 != kPixelBufferTable) BindWhileArmed();
  if (number == kSymbolLookup && !HostSupportsRoutine(number))
    return reinterpret_cast<HostRoutineAddress>(&NoSymbol);
  return binding.dispatcher(number, name);
}

ComponentResult CallWithStorage(void* storage, ComponentParamBlock* block,
                                ComponentHandler handler) {
  BindWhileArmed();
  return binding.callWithStorage(storage, block, handler);
}

bool HostSupportsRoutine(u32) {
  static bool known = false, supported = false;
  if (known) return supported;

  HMODULE host = binding.host;
  if (!host) {
    PrepareBaseLibraries();
    host = LoadHostLibrary(kHostName);
    if (!host) return false;  // not known: a later call may find it
  }
  char path[MAX_PATH + 1] = {};
  if (GetModuleFileNameA(host, path, sizeof path) != 0)
    supported = PackFileVersion(ReadFileVersion(path)) >= 0x07000200;
  if (!binding.host) FreeLibrary(host);
  known = true;
  return supported;
}
