#include <cstring>

#include "host/keelwork.h"
#include "standin/routine_table.h"

// Constants of the base-types library, looked up by name. Each is a variable that holds an object;
// the default allocator's is 0.

namespace {

struct Constant {
  const char* name;
  KWObject object;
};
Constant constants[] = {{"kKWAllocatorDefault", nullptr}};
KWObject unknown = nullptr;

}  // namespace

void ServeKeelwork(RoutineTable& host) {
  host.Serve(HostGatedSymbolLookup, [](CString name) -> void* {
    for (Constant& constant : constants)
      if (std::strcmp(constant.name, name) == 0) return &constant.object;
    return &unknown;
  });
}
