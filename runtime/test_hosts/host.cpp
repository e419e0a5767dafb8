#include "host/components.h"
#include "support/exported.h"

// Hosts that only show what a library does to find and bind one. Each is this file with a version
// and other definitions of INITIALISED and WITHOUT_CALL_COMPONENT.

#ifndef INITIALISED
#define INITIALISED 0
#endif

namespace {

void* constant = &constant;

Status AnswerOne() { return 1; }
Bool8 IsInitialised() { return INITIALISED; }
void* FindSymbol(CString) { return &constant; }

}  // namespace

EXPORTED HostRoutineAddress theLumetraDispatcher(u32 number, const char*) {
  switch (number) {
    case 0x1D0059:
      return reinterpret_cast<HostRoutineAddress>(&IsInitialised);
    case 0x32028A:
      return reinterpret_cast<HostRoutineAddress>(&FindSymbol);
    default:
      return reinterpret_cast<HostRoutineAddress>(&AnswerOne);
  }
}

EXPORTED ComponentResult _CallComponentFunctionWithStorage(void*, ComponentParamBlock*,
                                                           ComponentHandler) {
  return 2;
}

#ifndef WITHOUT_CALL_COMPONENT
EXPORTED ComponentResult _CallComponent(Instance, ComponentParamBlock*) { return 0; }
#endif
